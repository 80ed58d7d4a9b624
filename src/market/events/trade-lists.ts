/** The lists of latest trades that exchanges publish, each form read into one. The server reads them too. */
import { HOSTS } from '../../foundation/network/hosts';
import type { EventMarket, RawChartEvent } from './events';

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

function listOf(value: unknown, failure: string): Fields[] {
  if (!Array.isArray(value)) throw new Error(failure);
  return value as Fields[];
}

/** The buyer who made the order book's price was hit by a seller. */
function takerSide(buyerMade: unknown): string | null {
  return buyerMade == null ? null : buyerMade ? 'sell' : 'buy';
}

/** Binance's form of joined trades, or of single ones. */
export function parseAggregatedTrades(answer: unknown): Trade[] {
  return listOf(answer, 'Invalid trade response').map((item) => ({
    id: item.a ?? item.f ?? item.id,
    t: item.T ?? item.time,
    side: takerSide(item.m ?? item.isBuyerMaker),
    price: item.p ?? item.price,
    qty: item.q ?? item.qty,
  }));
}

/** Trades without ids, newest first: each is named by its millisecond and its place in it. */
function readNamelessTrades(answer: unknown): Trade[] {
  const counts = new Map<unknown, number>();
  return parseAggregatedTrades(answer)
    .toReversed()
    .map((trade) => {
      const place = (counts.get(trade.t) ?? 0) + 1;
      counts.set(trade.t, place);
      return { ...trade, id: trade.id ?? `${String(trade.t)}-${place}` };
    });
}

/** An answer that carries its own code of success. */
function accepted(answer: unknown, code: string, success: unknown, failure: string): Fields {
  const body = (answer ?? {}) as Fields;
  if (body[code] !== success) throw new Error(failure);
  return body;
}

export const TRADE_LISTS: Readonly<Record<string, TradeList | undefined>> = {
  // Its joined trades are timed to the second only, which would make one order of many.
  mexc: {
    url: (symbol) => `https://${HOSTS.mexc}/api/v3/trades?symbol=${encodeURIComponent(symbol)}&limit=1000`,
    read: readNamelessTrades,
  },
  binance: {
    url: (symbol) => `https://${HOSTS.binance}/api/v3/aggTrades?symbol=${encodeURIComponent(symbol)}&limit=1000`,
    read: parseAggregatedTrades,
  },
  bybit: {
    url: (symbol) =>
      `https://${HOSTS.bybit}/v5/market/recent-trade?category=spot&symbol=${encodeURIComponent(symbol)}&limit=60`,
    read: (answer) => {
      const failure = 'Invalid Bybit trades';
      const result = accepted(answer, 'retCode', 0, failure).result as Fields | null;
      return listOf(result?.list, failure).map((item) => ({
        id: item.execId,
        t: item.time,
        side: String(item.side).toLowerCase(),
        price: item.price,
        qty: item.size,
      }));
    },
  },
  okx: {
    url: (symbol) => `https://${HOSTS.okx}/api/v5/market/trades?instId=${encodeURIComponent(symbol)}&limit=500`,
    read: (answer) => {
      const failure = 'Invalid OKX trades';
      return listOf(accepted(answer, 'code', '0', failure).data, failure).map((item) => ({
        id: item.tradeId,
        t: item.ts,
        side: String(item.side).toLowerCase(),
        price: item.px,
        qty: item.sz,
      }));
    },
  },
};

/** Trades as events of the market where they were made. */
export function convertTradesToEvents(trades: readonly Trade[], { ex, sym }: EventMarket): RawChartEvent[] {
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
