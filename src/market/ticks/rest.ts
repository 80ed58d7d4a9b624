/** Requests trades and one-second candles directly from the exchanges. They change too fast for the server's cache. */
import { HOUR } from '../../foundation/time/durations';
import { DATA_SOURCE_HOSTS } from '../../foundation/network/hosts';
import { net } from '../../foundation/net';
import { getValueAtPath } from '../../foundation/type-guards';
import { parseCandles, readOhlcvRow, parseText } from '../exchanges/adapters/adapter';
import { fetchMarketCandles } from '../average/candles';
import { type LiveTrade, parseMexcTrade, parseOkxTrade } from './trades';
import type { Candle } from '../types';

export interface TradeSource {
  id: string;
  trades(coin: string): Promise<LiveTrade[]>;
}

function requestDirectly(url: string): Promise<unknown> {
  return net.json(url, 10_000, { fresh: true, direct: true });
}

function readOkxRows(answer: unknown): unknown[] {
  const data = getValueAtPath(answer, 'data');
  if (parseText(getValueAtPath(answer, 'code')) !== '0' || !Array.isArray(data)) throw new Error('OKX');
  return data;
}

export const RECENT_TRADE_SOURCES: readonly TradeSource[] = [
  {
    id: 'okx',
    trades: async (coin) =>
      readOkxRows(
        await requestDirectly(
          `https://${DATA_SOURCE_HOSTS.okx}/api/v5/market/trades?instId=${encodeURIComponent(coin)}-USDT&limit=500`,
        ),
      ).flatMap(parseOkxTrade),
  },
  {
    id: 'mexc',
    trades: async (coin) => {
      const rows = await requestDirectly(
        `https://${DATA_SOURCE_HOSTS.mexc}/api/v3/trades?symbol=${encodeURIComponent(coin)}USDT&limit=1000`,
      );
      if (!Array.isArray(rows)) throw new Error('MEXC');
      return rows.flatMap(parseMexcTrade);
    },
  },
];

const PAGES = 4;
const RESERVE_MS = HOUR;

async function fetchOkxSecondCandles(
  coin: string,
  from: number,
  take: (candles: readonly Candle[]) => void,
): Promise<void> {
  const query = `instId=${encodeURIComponent(coin)}-USDT&bar=1s`;
  let path = `candles?${query}&limit=300`;
  for (let page = 0; page < PAGES; page++) {
    const candles = parseCandles(
      readOkxRows(await requestDirectly(`https://${DATA_SOURCE_HOSTS.okx}/api/v5/market/${path}`)).map(readOhlcvRow),
    );
    take(candles);
    const oldest = candles[0]?.t;
    if (oldest === undefined || oldest <= from) return;
    path = `history-candles?${query}&limit=100&after=${oldest}`;
  }
}

/**
 * Returns one-second candles with from ≤ t < to. For a long period the oldest candles are missing, because only a few
 * pages are requested.
 */
export async function fetchOneSecondCandles(coin: string, from: number, to: number): Promise<Candle[]> {
  const found = new Map<number, Candle>();
  const take = (candles: readonly Candle[]) => {
    for (const candle of candles) if (candle.t >= from && candle.t < to) found.set(candle.t, candle);
  };
  try {
    await fetchOkxSecondCandles(coin, from, take);
  } catch {
    take(await fetchMarketCandles(`binance:${coin}USDT`, '1s', Math.max(from, to - RESERVE_MS), to));
  }
  return [...found.values()].toSorted((a, b) => a.t - b.t);
}
