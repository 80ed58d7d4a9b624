/** The module `ticks`: live trades of coins, and one-second candles. */
import { T } from '../foundation/i18n';
import { on } from '../foundation/bus';
import { QZ } from '../foundation/qz';
import { addTradeToCandle, buildCandlesFromTrades } from './ticks/bars';
import { SILENCE_TIMEOUT_MS } from './ticks/trade-connection';
import { RECENT_TRADE_SOURCES, fetchOneSecondCandles } from './ticks/rest';
import { listTradeSocketsByPreference, TRADE_SOCKETS } from './ticks/sockets';
import { type TradeListener, CoinTradeStream } from './ticks/stream';
import { MAX_RECENT_TRADES } from './ticks/recent-trades';
import { getUsdtPairCoin, type LiveTrade } from './ticks/trades';
import type { Instrument } from './types';

export type { LiveTrade } from './ticks/trades';

export interface TradeSubscription {
  close(): void;
  /** Returns the id of the exchange from which the trades come, or an empty text before the first trade. */
  exchange(): string;
}

/**
 * How long a stream of trades stays open after its last subscriber has left, in milliseconds. A chart of the same pair
 * in another timeframe can then use its trades.
 */
const LINGER = 120_000;
const streams = new Map<string, CoinTradeStream>();

/**
 * Closes a stream after a delay. This is a separate function, so that the timer doesn't keep a closed chart in memory.
 */
function closeLater(coin: string, stream: CoinTradeStream): void {
  stream.closeTimer = setTimeout(() => {
    stream.close();
    streams.delete(coin);
  }, LINGER);
}

on('net:online', () => {
  for (const stream of streams.values()) stream.resumeConnection();
});

/** Subscribes to a pair's trades. `onTrades` receives each batch of new trades in ascending order. */
function open(symbol: string, onTrades: TradeListener): TradeSubscription {
  const coin = getUsdtPairCoin(symbol);
  const stream = streams.get(coin) ?? new CoinTradeStream(coin);
  streams.set(coin, stream);
  clearTimeout(stream.closeTimer);
  const listener = { hear: onTrades };
  stream.listeners.add(listener);
  return {
    close() {
      if (stream.listeners.delete(listener) && stream.listeners.size === 0) closeLater(coin, stream);
    },
    exchange: () => stream.tape.ex,
  };
}

/**
 * Returns a pair's latest trades in ascending order, from the first exchange that returns any. If the pair's live
 * stream is open, returns the trades of the stream instead. Throws if no exchange returns trades.
 */
async function history(symbol: string): Promise<LiveTrade[]> {
  const coin = getUsdtPairCoin(symbol);
  for (const source of RECENT_TRADE_SOURCES) {
    const trades = await source.trades(coin).catch(() => []);
    if (trades.length === 0) continue;
    const stream = streams.get(coin);
    if (!stream) return trades.toSorted((a, b) => a.t - b.t);
    if (stream.tape.trades.length === 0 || stream.tape.ex === source.id) stream.receiveTrades(trades);
    return [...stream.tape.trades];
  }
  throw new Error(T('Сделки этой пары сейчас недоступны'));
}

/** Whether there are live trades of an instrument. Only pairs against USDT have them. */
function supports({ src, sym }: Pick<Instrument, 'src' | 'sym'>): boolean {
  return src !== 'tv' && /USDT$/i.test(sym.replace(/[-_]/g, ''));
}

export const ticks = {
  WS: TRADE_SOCKETS,
  REST: RECENT_TRADE_SOURCES,
  MAX: MAX_RECENT_TRADES,
  LINGER,
  WATCHDOG: SILENCE_TIMEOUT_MS,
  open,
  history,
  seconds: (symbol: string, from: number, to: number) => fetchOneSecondCandles(getUsdtPairCoin(symbol), from, to),
  timeBars: buildCandlesFromTrades,
  step: addTradeToCandle,
  supports,
  order: listTradeSocketsByPreference,
};
QZ.ticks = ticks;
