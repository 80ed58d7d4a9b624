import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { ui } from '../../foundation/ui';
import { rerender } from '../pages/go';
import { save } from '../save';
import { displayCur } from './display-currency';

/** A tap on a total: the same money in the next of the chosen currencies. */
export function cycleCur(): void {
  const settings = engine.get()?.settings;
  const list = settings ? engine.curList() : [];
  if (!settings || list.length < 2) {
    ui.toast(T('Другие валюты — в «Настройки» → «Валюта и курс»'));
    return;
  }
  settings.displayCur = list[(list.indexOf(displayCur()) + 1) % list.length] ?? 'USD';
  save();
  ui.haptic();
  rerender();
}
