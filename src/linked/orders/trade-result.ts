/** Reads the exchange's response to an order, a cancellation or a redemption. */
import { isRecord } from '../../foundation/type-guards';
import { createUnknownOutcomeError, ExchangeAccountError, isOrderOutcomeUnknown } from '../connection/errors';
import { EXCHANGE_ADAPTERS } from '../exchange-adapters';

export type TradeResult = { ok: true; id: string; declined?: undefined } | { ok?: undefined; declined: true };

const TIMED_OUT = 408;

/**
 * Reads the response to a trade request. Throws an error if the exchange has refused the request or the outcome is
 * unknown.
 */
export function parseTradeResponse(ex: string, status: number, response: unknown): TradeResult {
  const adapter = EXCHANGE_ADAPTERS[ex];
  if (!adapter || status >= 500 || status === TIMED_OUT || !isRecord(response)) throw createUnknownOutcomeError();
  const id = adapter.parseTradeResponse(response, status);
  if (id instanceof ExchangeAccountError) throw isOrderOutcomeUnknown(id) ? createUnknownOutcomeError() : id;
  return { ok: true, id };
}
