/** Trades as they happen, and the one-second candles of the last minutes. */
import { T } from '../foundation/i18n';
import { QZ } from '../foundation/qz';
import { step, timeBars } from './ticks/bars';
import { WATCHDOG } from './ticks/connection';
import { REST, seconds } from './ticks/rest';
import { order, WS } from './ticks/sockets';
import { type TradeListener, TradeStream } from './ticks/stream';
import { MAX } from './ticks/recent-trades';
import { coinOf, type LiveTrade } from './ticks/trades';
import type { Instrument } from './types';

export type { LiveTrade } from './ticks/trades';

export interface TradeSubscription {
  close(): void;
  /** Whose trades these are; empty before the first one. */
  exchange(): string;
}

/** Another timeframe of the same pair finds the tape of the chart that was just left. */
const LINGER = 120_000;
const streams = new Map<string, TradeStream>();

/** Its timer must not hold the last listener: that would keep a closed chart in memory. */
function closeLater(coin: string, stream: TradeStream): void {
  stream.closeTimer = setTimeout(() => {
    stream.close();
    streams.delete(coin);
  }, LINGER);
}

QZ.on('net:online', () => {
  for (const stream of streams.values()) stream.resumeConnection();
});

/** `hear` gets each batch of new trades, ascending. */
function open(symbol: string, hear: TradeListener): TradeSubscription {
  const coin = coinOf(symbol);
  const stream = streams.get(coin) ?? new TradeStream(coin);
  streams.set(coin, stream);
  clearTimeout(stream.closeTimer);
  const listener = { hear };
  stream.listeners.add(listener);
  return {
    close() {
      if (stream.listeners.delete(listener) && stream.listeners.size === 0) closeLater(coin, stream);
    },
    exchange: () => stream.tape.ex,
  };
}

/** The last trades of one exchange, ascending; an open stream's own when it has them. */
async function history(symbol: string): Promise<LiveTrade[]> {
  const coin = coinOf(symbol);
  for (const source of REST) {
    const trades = await source.trades(coin).catch(() => []);
    if (trades.length === 0) continue;
    const stream = streams.get(coin);
    if (!stream) return trades.toSorted((a, b) => a.t - b.t);
    if (stream.tape.trades.length === 0 || stream.tape.ex === source.id) stream.take(trades);
    return [...stream.tape.trades];
  }
  throw new Error(T('Сделки этой пары сейчас недоступны'));
}

/** Only a coin against USDT has live trades. */
function supports({ src, sym }: Pick<Instrument, 'src' | 'sym'>): boolean {
  return src !== 'tv' && /USDT$/i.test(sym.replace(/[-_]/g, ''));
}

export const ticks = {
  WS,
  REST,
  MAX,
  LINGER,
  WATCHDOG,
  open,
  history,
  seconds: (symbol: string, from: number, to: number) => seconds(coinOf(symbol), from, to),
  timeBars,
  step,
  supports,
  order,
};
QZ.ticks = ticks;
