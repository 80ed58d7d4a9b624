/** Creates the request for a spot order from what the user has entered. */
import type { AccountConnection } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { getAmbiguousReadings } from '../../../foundation/text/parse-number';
import { getOrderSymbol, type TradeRequest } from '../../orders/trade';
import { parseAmountTextOrEmpty } from './amounts';

export interface SpotOrderDraft {
  code: string;
  quote: string;
  side: 'buy' | 'sell';
  type: 'market' | 'limit';
}

/** Market purchases are entered as the amount to spend, all other orders as the quantity of coins. */
export function isAmountInQuoteCurrency({ side, type }: SpotOrderDraft): boolean {
  return side === 'buy' && type === 'market';
}

/** Returns the request, or an error message for the first invalid field. */
export function createOrderRequest(
  connection: AccountConnection,
  draft: SpotOrderDraft,
  typedAmount: string,
  typedPrice: string,
): TradeRequest | string {
  const { code, quote, side, type } = draft;
  const [amount, px] = [parseAmountTextOrEmpty(typedAmount), parseAmountTextOrEmpty(typedPrice)];
  if (!/^[A-Z0-9]{1,15}$/.test(code)) return T('Введите тикер монеты, например BTC');
  if (code === quote) return T('Монета и валюта сделки совпадают');
  const readings = getAmbiguousReadings(typedAmount) ?? (type === 'limit' ? getAmbiguousReadings(typedPrice) : null);
  if (readings) return T('Какое это число: {a} или {b}?', { a: readings[0], b: readings[1] });
  if (!amount) return T('Введите количество');
  if (type === 'limit' && !px) return T('Введите цену');
  const size = isAmountInQuoteCurrency(draft) ? { quote: amount } : { qty: amount };
  return {
    kind: 'order',
    inst: getOrderSymbol(connection, code, quote),
    side,
    type,
    ...size,
    ...(type === 'limit' && { px }),
  };
}
