/** The market data of the app's own server, computed from the true prices without delay. */
import { getPricePath } from '../../server/simulated/coins';
import { candles } from '../../server/simulated/service';
import type { Bar } from '../../server/simulated/price-path';
import { coinAt } from './prices';
import { roublesAt } from './roubles';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
const MOST_CANDLES = 5000;
/** How long minute candles are available. Older ones would take most of a simulation's time. */
export const MINUTES_KNOWN = 7_200_000;

interface When {
  now: number;
  /** The time from which on there are candles. */
  beginning: number;
}

type Answer = (query: URLSearchParams, when: When) => unknown;

function coinOf(pair: string): string {
  return pair.replace(/USDT$/, '');
}

function quotes(query: URLSearchParams, { now }: When): unknown {
  const pairs = (query.get('s') ?? '').split(',');
  const rows = pairs.map((pair) => {
    const [p, open] = [now, now - DAY].map((at) => coinAt(coinOf(pair), at)) as [number, number];
    return [pair, { p, open, ch24: p / open - 1, v: [['binance', pair, p, true]], f: [] }];
  });
  return { quotes: Object.fromEntries(rows) as unknown };
}

interface Row {
  bar: Bar;
  /** The candle as JSON. */
  text: string;
}

/** Cached by coin and length, because each app that starts requests all candles again. */
const rows = new Map<string, Map<number, Row>>();

function rowOf(coin: string, start: number, end: number): Row {
  const name = `${coin} ${end - start}`;
  const known = rows.get(name)?.get(start);
  if (known) return known;
  const bar = getPricePath(coin).bar(start, end);
  const row = { bar, text: JSON.stringify([start, bar.o, bar.h, bar.l, bar.c, bar.v, 9]) };
  // Only candles that end at a full hour are requested again.
  if (end % HOUR === 0) rows.set(name, (rows.get(name) ?? new Map<number, Row>()).set(start, row));
  return row;
}

function averageCandles(query: URLSearchParams, { now, beginning }: When): string {
  const tf = query.get('tf') ?? '';
  const coin = coinOf(query.get('s') ?? '');
  const told: string[] = [];
  const traded = {
    base: '',
    quote: 'USDT',
    sym: '',
    listed: tf === '1m' ? now - MINUTES_KNOWN : beginning,
    at: (moment: number) => coinAt(coin, moment),
    /** Called once for each candle; collects the texts. */
    bar(start: number, end: number): Bar {
      const { bar, text } = rowOf(coin, start, end);
      told.push(text);
      return bar;
    },
  } as const;
  const [from, to] = ['from', 'to'].map((name) => Number(query.get(name)) || undefined);
  const span = { from, to: (to ?? now) - 1, limit: MOST_CANDLES, keep: 'oldest' } as const;
  candles(traded, tf, span, now);
  return `{"candles":[${told.join()}]}`;
}

function exchangers(query: URLSearchParams, { now }: When): unknown {
  const rate = roublesAt(now);
  const offer = { exch: 'NordChange', reviews: 21_400 };
  return {
    t: now,
    buy: { ...offer, rate: rate * 1.01 },
    sell: { ...offer, rate },
    bank: { id: Number(query.get('bank')), name: 'Сбербанк' },
    pending: false,
  };
}

const PATHS: Readonly<Record<string, Answer | undefined>> = {
  '/v1/health': () => ({ ok: true, mailOn: true, features: { avg: true, fxRates: true } }),
  '/v1/avg/quotes': quotes,
  '/v1/avg/candles': averageCandles,
  '/v1/fx/rate': exchangers,
};

/** Returns null for requests that aren't about the market. */
export function marketAnswer(address: URL, when: When): { status: number; text: string } | null {
  const answer = PATHS[address.pathname]?.(address.searchParams, when);
  return answer === undefined
    ? null
    : { status: 200, text: typeof answer === 'string' ? answer : JSON.stringify(answer) };
}
