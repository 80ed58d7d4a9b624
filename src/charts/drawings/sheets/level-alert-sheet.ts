/**
 * The sheet that creates a price alert. If the options name an asset, the alert belongs to that asset. Otherwise the
 * alert belongs to a horizontal line, which is drawn on the chart.
 */
import { state } from '../../../app/state';
import { T } from '../../../foundation/i18n';
import { QZ } from '../../../foundation/qz';
import { html } from '../../../foundation/text/markup';
import { formatNumber } from '../../../foundation/text/numbers';
import { parseTypedNumber } from '../../../foundation/text/parse-number';
import { $, setText } from '../../../foundation/ui/elements';
import { selectOnFocus } from '../../../foundation/ui/select-on-focus';
import { type Sheet, openSheet } from '../../../foundation/ui/sheets/sheets';
import { toast } from '../../../foundation/ui/toasts';
import type { Candle, ValueFormatter } from '../../model/types';
import { addHorizontalLineWithAlert, saveAndConfirmDrawingAlert } from '../edits/drawing-alerts';
import type { DrawingEditor } from '../edits/drawing-editor';
import { renderPriceField } from './price-field';
import './sheets.css';

export interface LevelAlertOptions {
  /**
   * The id of the diary's asset for which the alert is created. If it is missing, the alert belongs to a new horizontal
   * line on the chart.
   */
  asset?: string | null;
  done?(): void;
}

/**
 * Returns the current price, usually the last close of the chart. If the last candle has already ended, as in a replay,
 * the live price of `asset` is used if it is known, because alerts watch live prices.
 */
function getCurrentPrice(last: Candle, tfMs: number | null | undefined, asset: LevelAlertOptions['asset']): number {
  const ended = tfMs && last.t + tfMs <= Date.now();
  return (ended && asset && state.prices[asset]?.p) || last.c;
}

export function openLevelAlertSheet(
  editor: DrawingEditor,
  fmt: ValueFormatter | null,
  { asset, done }: LevelAlertOptions = {},
): Sheet | null {
  const last = editor.chart.points().at(-1);
  if (!last) {
    toast(T('Нет данных за выбранный период'));
    return null;
  }
  const now = getCurrentPrice(last, editor.chart.data?.tfMs, asset);

  const createAlert = (value: number): void => {
    if (!asset) {
      const level = addHorizontalLineWithAlert(editor, value);
      if (level) saveAndConfirmDrawingAlert(level);
      return;
    }
    const cond = value >= now ? 'above' : 'below';
    const message = T('Оповещение: цена {c} {v}', { c: cond === 'above' ? '≥' : '≤', v: (fmt ?? formatNumber)(value) });
    QZ.alerts?.saveRule(null, { type: 'price', asset, cond, value, repeat: 'once' }, { done: message });
  };
  const submit = (): void => {
    const value = parseTypedNumber(input?.value);
    if (!(value > 0)) return setText($('.cd-error', handle.body), T('Введите цену больше нуля'));
    handle.close();
    createAlert(value);
    done?.();
  };

  const label = fmt ? `${T('Цена')} · ${T('сейчас')} ${fmt(now)}` : T('Цена');
  // The text says that the line on the chart can be moved. This isn't true for an asset's alert, so the text is left
  // out there.
  const help =
    !asset &&
    html`<p class="sub">${T(
      'На графике появится уровень. Когда цена его пересечёт, придёт оповещение. Уровень можно двигать — оповещение пойдёт за ним.',
    )} ${T('Проверка идёт, пока приложение открыто.')}</p>`;
  const handle = openSheet({
    title: T('Оповещение о цене'),
    cls: 'cd-level',
    body: html`${help}${renderPriceField('price', label, last.c)}<p class="form-error cd-error" role="alert"></p>`,
    buttons: [
      { text: T('Отмена'), onClick: (self) => self.close() },
      { text: T('Создать'), cls: 'primary', onClick: submit },
    ],
    onOpen: () => input?.focus(),
  });
  const input = $<HTMLInputElement>('input', handle.body);
  selectOnFocus(handle.body);
  return handle;
}
