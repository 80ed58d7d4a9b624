/** Short messages about orders and trades of the demo account and of replays. */
import { T } from '../../foundation/i18n';
import { store } from '../../foundation/store';
import type { PaperAccount } from '../account/account';
import { createFillMessage } from '../account/texts';
import type { Fill, OrderResult } from '../account/types';
import { toast } from '../../foundation/ui/toasts';

/**
 * Shows a message about an account. For the demo account it appears only after the diary was saved, because a failed
 * save shows its own error.
 */
export function showToastOnceAccountSaved({ kind }: PaperAccount, ...toastArguments: Parameters<typeof toast>): void {
  if (kind === 'replay') toast(...toastArguments);
  else void store.written().then((isWritten) => isWritten && toast(...toastArguments));
}

export function showFillToast(account: PaperAccount, fill: Fill, duration?: number): void {
  showToastOnceAccountSaved(account, createFillMessage(fill), fill.pnl > 0 ? 'ok' : '', duration);
}

export function describeOrderFailure({ error }: OrderResult): string {
  return error || T('Не удалось выставить ордер');
}

export function showOrderResultToast(account: PaperAccount, result: OrderResult): void {
  if (!result.ok) toast(describeOrderFailure(result), 'err');
  else if (result.fill) showFillToast(account, result.fill);
  else showToastOnceAccountSaved(account, T('Ордер выставлен'), 'ok');
}

/**
 * Shows the result of closing a position. If `fill` is null, the position wasn't closed, and the message says that
 * there is no current price.
 */
export function showPositionClosingResultToast(account: PaperAccount, fill: Fill | null): void {
  if (fill) showFillToast(account, fill);
  else toast(T('Нет текущей цены'), 'err');
}
