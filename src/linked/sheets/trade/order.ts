/** An order while it is being written, and the request that it becomes. */
import type { ApiLink } from '../../../diary/types';
import { T } from '../../../foundation/i18n';
import { doubtOf } from '../../../foundation/text/typed-numbers';
import { instOf, type TradeRequest } from '../../orders/trade';
import { numIn } from './amounts';

export interface Draft {
  code: string;
  quote: string;
  side: 'buy' | 'sell';
  type: 'market' | 'limit';
}

/** A purchase at the market names the money to spend; every other order, the coins. */
export function asksSum({ side, type }: Draft): boolean {
  return side === 'buy' && type === 'market';
}

/** The request, or the first thing that is wrong. */
export function orderOf(of: ApiLink, draft: Draft, typedAmount: string, typedPrice: string): TradeRequest | string {
  const { code, quote, side, type } = draft;
  const [amount, px] = [numIn(typedAmount), numIn(typedPrice)];
  if (!/^[A-Z0-9]{1,15}$/.test(code)) return T('Введите тикер монеты, например BTC');
  if (code === quote) return T('Монета и валюта сделки совпадают');
  const doubt = doubtOf(typedAmount) ?? (type === 'limit' ? doubtOf(typedPrice) : null);
  if (doubt) return T('Какое это число: {a} или {b}?', { a: doubt[0], b: doubt[1] });
  if (!amount) return T('Введите количество');
  if (type === 'limit' && !px) return T('Введите цену');
  const size = asksSum(draft) ? { quote: amount } : { qty: amount };
  return { kind: 'order', inst: instOf(of, code, quote), side, type, ...size, ...(type === 'limit' && { px }) };
}
