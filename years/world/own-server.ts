/** The app's own server, as far as the market goes: it answers at once, from the true prices. */
import { pathOf } from '../../server/simulated/coins';
import { candles } from '../../server/simulated/form';
import { coinAt, streetRateAt } from './prices';

const DAY = 86_400_000;
const MOST_CANDLES = 5000;

type Answer = (query: URLSearchParams, now: number) => unknown;

function coinOf(pair: string): string {
  return pair.replace(/USDT$/, '');
}

function quotes(query: URLSearchParams, now: number): unknown {
  const pairs = (query.get('s') ?? '').split(',');
  const rows = pairs.map((pair) => {
    const [p, open] = [now, now - DAY].map((at) => coinAt(coinOf(pair), at)) as [number, number];
    return [pair, { p, open, ch24: p / open - 1, v: [['binance', pair, p, true]], f: [] }];
  });
  return { quotes: Object.fromEntries(rows) as unknown };
}

function averageCandles(query: URLSearchParams, now: number): unknown {
  const path = pathOf(coinOf(query.get('s') ?? ''));
  const traded = {
    base: '',
    quote: 'USDT',
    sym: '',
    listed: 0,
    at: path.at.bind(path),
    bar: path.bar.bind(path),
  } as const;
  const [from, to] = ['from', 'to'].map((name) => Number(query.get(name)) || undefined);
  const span = { from, to: (to ?? now) - 1, limit: MOST_CANDLES, keep: 'oldest' } as const;
  const bars = candles(traded, query.get('tf') ?? '', span, now);
  return { candles: bars.map(({ t, o, h, l, c, v }) => [t, o, h, l, c, v, 9]) };
}

function exchangers(query: URLSearchParams, now: number): unknown {
  const rate = streetRateAt(now);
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

export function ownServer(address: URL, now: number): { status: number; text: string } {
  const answer = PATHS[address.pathname]?.(address.searchParams, now);
  return answer === undefined
    ? { status: 404, text: '{"error":"Not found","code":"not_found"}' }
    : { status: 200, text: JSON.stringify(answer) };
}
