import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { emit } from '../../foundation/bus';
import { saveDiaryLater } from '../save';
import { getDisplayCurrency } from './display-currency';
import { vibrate } from '../../foundation/ui/elements';
import { toast } from '../../foundation/ui/toasts';

/**
 * Shows all amounts in the next selected currency, after a click on a total. If only one is selected, a message says
 * where to select others.
 */
export function switchToNextCurrency(): void {
  const settings = engine.get()?.settings;
  const list = settings ? engine.curList() : [];
  if (!settings || list.length < 2) {
    toast(T('Другие валюты — в «Настройки» → «Валюта и курс»'));
    return;
  }
  settings.displayCur = list[(list.indexOf(getDisplayCurrency()) + 1) % list.length] ?? 'USD';
  saveDiaryLater();
  vibrate();
  emit('money:chosen');
}
