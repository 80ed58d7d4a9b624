/** How the person learns what became of an order. */
import { T } from '../../foundation/i18n';
import { store } from '../../foundation/store';
import type { Account } from '../account/account';
import { fillText } from '../account/texts';
import type { Fill, OrderResult } from '../account/types';
import { toast } from '../../foundation/ui/toasts';

/** The demo account lies in the diary: what it did is told once that is written, and a failed write tells of itself. */
export function toastOnceSaved({ kind }: Account, ...said: Parameters<typeof toast>): void {
  if (kind === 'replay') toast(...said);
  else void store.written().then((written) => written && toast(...said));
}

export function toastFill(account: Account, fill: Fill, ms?: number): void {
  toastOnceSaved(account, fillText(fill), fill.pnl > 0 ? 'ok' : '', ms);
}

export function getRefusalText({ error }: OrderResult): string {
  return error || T('Не удалось выставить ордер');
}

export function toastOrderResult(account: Account, result: OrderResult): void {
  if (!result.ok) toast(getRefusalText(result), 'err');
  else if (result.fill) toastFill(account, result.fill);
  else toastOnceSaved(account, T('Ордер выставлен'), 'ok');
}

/** A position is closed whenever there is a price. */
export function toastPositionClosed(account: Account, fill: Fill | null): void {
  if (fill) toastFill(account, fill);
  else toast(T('Нет текущей цены'), 'err');
}
