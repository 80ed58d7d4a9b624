/** How the person learns what became of an order. */
import { T } from '../../foundation/i18n';
import { ui } from '../../foundation/ui';
import { fillText } from '../account/texts';
import type { Fill, Result } from '../account/types';

export function toastFill(fill: Fill, ms?: number): void {
  ui.toast(fillText(fill), fill.pnl > 0 ? 'ok' : '', ms);
}

export function refusalOf({ error }: Result): string {
  return error || T('Не удалось выставить ордер');
}

export function toastOrder(result: Result): void {
  if (!result.ok) ui.toast(refusalOf(result), 'err');
  else if (result.fill) toastFill(result.fill);
  else ui.toast(T('Ордер выставлен'), 'ok');
}

/** A position is closed whenever there is a price. */
export function toastClosing(fill: Fill | null): void {
  if (fill) toastFill(fill);
  else ui.toast(T('Нет текущей цены'), 'err');
}
