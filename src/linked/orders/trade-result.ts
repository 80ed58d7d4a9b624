/** Reads the exchange's response to an order, a cancellation or a redemption. */
import { T } from '../../foundation/i18n';
import { isRecord } from '../../foundation/type-guards';
import { bnErr, isBinanceErrorResponse } from '../binance/binance-client';
import { ExchangeAccountError } from '../connection/errors';
import { parseResponseRowsOrEmpty, getFirstNonEmptyText } from '../connection/parse-fields';
import { okxErr } from '../okx/okx-client';

export type TradeResult = { ok: true; id: string; declined?: undefined } | { ok?: undefined; declined: true };

/** The exchanges' error codes for a request that may or may not have been executed. */
const UNKNOWN_OUTCOME_CODES = new Set([
  ...[-1000, -1001, -1006, -1007].map((code) => `binance${code}`),
  ...[50004, 50026, 51149].map((code) => `okx${code}`),
]);
const TIMED_OUT = 408;

/**
 * Creates the error for a request whose outcome is unknown. The exchange may have executed the request, so it must not
 * be sent again automatically.
 */
export function createUnknownOutcomeError(): ExchangeAccountError {
  return new ExchangeAccountError(
    T('Биржа не ответила: запрос мог быть выполнен. Проверьте заявки и баланс, прежде чем повторять.'),
    'unknown',
  );
}

function parseOkxResponse(response: Record<string, unknown>, status: number): string | ExchangeAccountError {
  const [order = {}] = parseResponseRowsOrEmpty(response['data']);
  const code = getFirstNonEmptyText(response['code']);
  if (getFirstNonEmptyText(order['sCode'], '0') !== '0')
    return okxErr({ code: order['sCode'], msg: getFirstNonEmptyText(order['sMsg'], response['msg']) }, status);
  if (code === '0') return getFirstNonEmptyText(order['ordId'], order['clOrdId']);
  return code || status >= 400 ? okxErr(response, status) : createUnknownOutcomeError();
}

function parseBinanceResponse(response: Record<string, unknown>, status: number): string | ExchangeAccountError {
  // Binance reports a failed redemption with status 200.
  if (isBinanceErrorResponse(response, status) || response['success'] === false) return bnErr(response, status);
  return getFirstNonEmptyText(response['orderId'], response['redeemId']);
}

/**
 * Reads the response to a trade request. Throws an error if the exchange has refused the request or the outcome is
 * unknown.
 */
export function tradeAnswer(ex: string, status: number, response: unknown): TradeResult {
  if (status >= 500 || status === TIMED_OUT || !isRecord(response)) throw createUnknownOutcomeError();
  const id = (ex === 'okx' ? parseOkxResponse : parseBinanceResponse)(response, status);
  if (id instanceof ExchangeAccountError) throw UNKNOWN_OUTCOME_CODES.has(id.code) ? createUnknownOutcomeError() : id;
  return { ok: true, id };
}
