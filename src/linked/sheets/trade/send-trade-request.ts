import { getErrorMessage } from '../../../foundation/helpers';
import { T } from '../../../foundation/i18n';
import { getExchangeErrorCode } from '../../connection/errors';
import { executeTradeRequest, type TradeRequest } from '../../orders/trade';
import { showMessageDialog } from '../../../foundation/ui/sheets/dialogs';
import { toast } from '../../../foundation/ui/toasts';

/**
 * "declined": the user hasn't confirmed the request. "refused": the exchange, the native host or the app has refused
 * it, so it wasn't executed. "unknown": the exchange gave no clear answer and may have executed the request.
 */
export type TradeOutcome = 'sent' | 'declined' | 'refused' | 'unknown';

/**
 * Sends a trade request and shows the result to the user. A failed request isn't repeated, because the exchange may
 * have executed it.
 */
export async function sendTradeRequest(request: TradeRequest, successText: string): Promise<TradeOutcome> {
  try {
    const result = await executeTradeRequest(request);
    if (result.ok) toast(result.id ? T('{a} · №{n}', { a: successText, n: result.id }) : successText, 'ok', 3600);
    else toast(T('Не подтверждено — ничего не отправлено'));
    return result.ok ? 'sent' : 'declined';
  } catch (error) {
    const unknown = getExchangeErrorCode(error) === 'unknown';
    void showMessageDialog(unknown ? T('Торговля по API') : T('Биржа не приняла запрос'), getErrorMessage(error));
    return unknown ? 'unknown' : 'refused';
  }
}

export function isOrderPossiblyExecuted(outcome: TradeOutcome): boolean {
  return outcome === 'sent' || outcome === 'unknown';
}
