/** Reads the lists of latest trades of several exchanges into one common form. The server uses this code too. */
import { DATA_SOURCE_HOSTS } from '../../foundation/network/hosts';
import type { EventMarket, RawTradeOrLiquidation } from './events';

interface Trade {
  id: unknown;
  t: unknown;
  side: string | null;
  price: unknown;
  qty: unknown;
}

interface TradeList {
  url: (symbol: string) => string;
  read: (answer: unknown) => Trade[];
}

type Fields = Record<string, unknown>;

function requireTradeList(value: unknown, failure: string): Fields[] {
  if (!Array.isArray(value)) throw new Error(failure);
  return value as Fields[];
}

/** Returns the taker's side. When the buyer was the maker, the taker sold. */
function getTakerSide(buyerMade: unknown): string | null {
  return buyerMade == null ? null : buyerMade ? 'sell' : 'buy';
}

/** Reads single or aggregated trades in the format of Binance, which MEXC uses too. */
export function parseTradesInBinanceFormat(answer: unknown): Trade[] {
  return requireTradeList(answer, 'Invalid trade response').map((item) => ({
    id: item.a ?? item.f ?? item.id,
    t: item.T ?? item.time,
    side: getTakerSide(item.m ?? item.isBuyerMaker),
    price: item.p ?? item.price,
    qty: item.q ?? item.qty,
  }));
}

/**
 * Reads trades that have no ids and come newest first. Each trade gets an id from its millisecond and its position
 * among the trades of that millisecond.
 */
function readNamelessTrades(answer: unknown): Trade[] {
  const counts = new Map<unknown, number>();
  return parseTradesInBinanceFormat(answer)
    .toReversed()
    .map((trade) => {
      const place = (counts.get(trade.t) ?? 0) + 1;
      counts.set(trade.t, place);
      return { ...trade, id: trade.id ?? `${String(trade.t)}-${place}` };
    });
}

/** Returns the response as an object. Throws when its status field doesn't report success. */
function requireSuccess(answer: unknown, code: string, success: unknown, failure: string): Fields {
  const body = (answer ?? {}) as Fields;
  if (body[code] !== success) throw new Error(failure);
  return body;
}

export const TRADE_LISTS: Readonly<Record<string, TradeList | undefined>> = {
  // MEXC's aggregated trades have times in whole seconds, which would combine many orders into one. So single trades
  // are requested.
  mexc: {
    url: (symbol) => `https://${DATA_SOURCE_HOSTS.mexc}/api/v3/trades?symbol=${encodeURIComponent(symbol)}&limit=1000`,
    read: readNamelessTrades,
  },
  binance: {
    url: (symbol) =>
      `https://${DATA_SOURCE_HOSTS.binance}/api/v3/aggTrades?symbol=${encodeURIComponent(symbol)}&limit=1000`,
    read: parseTradesInBinanceFormat,
  },
  bybit: {
    url: (symbol) =>
      `https://${DATA_SOURCE_HOSTS.bybit}/v5/market/recent-trade?category=spot&symbol=${encodeURIComponent(symbol)}&limit=60`,
    read: (answer) => {
      const failure = 'Invalid Bybit trades';
      const result = requireSuccess(answer, 'retCode', 0, failure).result as Fields | null;
      return requireTradeList(result?.list, failure).map((item) => ({
        id: item.execId,
        t: item.time,
        side: String(item.side).toLowerCase(),
        price: item.price,
        qty: item.size,
      }));
    },
  },
  okx: {
    url: (symbol) =>
      `https://${DATA_SOURCE_HOSTS.okx}/api/v5/market/trades?instId=${encodeURIComponent(symbol)}&limit=500`,
    read: (answer) => {
      const failure = 'Invalid OKX trades';
      return requireTradeList(requireSuccess(answer, 'code', '0', failure).data, failure).map((item) => ({
        id: item.tradeId,
        t: item.ts,
        side: String(item.side).toLowerCase(),
        price: item.px,
        qty: item.sz,
      }));
    },
  },
};

export function convertTradesToEvents(trades: readonly Trade[], { ex, sym }: EventMarket): RawTradeOrLiquidation[] {
  return trades.map(({ id, t, side, price, qty }) => ({
    id: String(id),
    t: Number(t),
    side,
    price: Number(price),
    usd: Number(price) * Number(qty),
    ex,
    sym,
  }));
}
