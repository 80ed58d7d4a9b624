/** Reads the trades of several exchanges into one common form. */
import { getValueAtPath } from '../../foundation/type-guards';
import { parseNumber, parseText } from '../exchanges/adapters/adapter';
import { getTickerAt } from '../exchanges/renamed-coins';

export interface LiveTrade {
  t: number;
  p: number;
  /** The quantity in coins. */
  q: number;
  /** Whether the taker bought. The taker is the party whose order was executed immediately. */
  buy: boolean;
  /**
   * Identifies the trade among those of all exchanges. It consists of the exchange's id and the trade's own id or, if
   * the exchange sends none, the trade's time, price and quantity.
   */
  id: string;
  ex: string;
}

/** Returns the current ticker of a pair's coin, such as BTC for "BTC-USDT", "btcusdt" and "BTCUSDT". */
export function getUsdtPairCoin(symbol: string): string {
  return getTickerAt(symbol.toUpperCase().replace(/[-_]/g, '').replace(/USDT$/, ''));
}

interface FieldNames {
  t: string;
  p: string;
  q: string;
  id: string;
  buy: (row: unknown) => boolean;
}

function createTradeParser(ex: string, fields: FieldNames) {
  return (row: unknown): LiveTrade[] => {
    const [t, p, q] = [fields.t, fields.p, fields.q].map((name) => parseNumber(getValueAtPath(row, name)));
    if (!t || t < 0 || !p || p < 0 || q == null || q < 0) return [];
    // Some exchanges send no trade ids. Time, price and quantity then identify the trade.
    const id =
      parseText(getValueAtPath(row, fields.id)) ||
      [fields.t, fields.p, fields.q].map((name) => parseText(getValueAtPath(row, name))).join(':');
    return [{ t, p, q, buy: fields.buy(row), id: ex + id, ex }];
  };
}

export const parseOkxTrade = createTradeParser('okx', {
  t: 'ts',
  p: 'px',
  q: 'sz',
  id: 'tradeId',
  buy: (row) => getValueAtPath(row, 'side') === 'buy',
});
export const parseBybitTrade = createTradeParser('bybit', {
  t: 'T',
  p: 'p',
  q: 'v',
  id: 'i',
  buy: (row) => getValueAtPath(row, 'S') === 'Buy',
});
export const parseBinanceTrade = createTradeParser('binance', {
  t: 'T',
  p: 'p',
  q: 'q',
  id: 'a',
  buy: (row) => getValueAtPath(row, 'm') === false,
});
export const parseBitgetTrade = createTradeParser('bitget', {
  t: 'ts',
  p: 'price',
  q: 'size',
  id: 'tradeId',
  buy: (row) => getValueAtPath(row, 'side') === 'buy',
});
export const parseMexcTrade = createTradeParser('mexc', {
  t: 'time',
  p: 'price',
  q: 'qty',
  id: 'id',
  buy: (row) => getValueAtPath(row, 'isBuyerMaker') === false,
});
