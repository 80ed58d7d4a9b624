/** What the app's server tells of the markets. */
import { request } from './requests';
import type { ServerAverage, ServerClient } from './types';

type Query = Readonly<Record<string, string | number | null | undefined>>;

async function ask<Answer>(path: string, query: Query, timeout: number): Promise<Partial<Answer>> {
  const asked = new URLSearchParams();
  for (const [key, value] of Object.entries(query)) if (value != null && value !== '') asked.set(key, String(value));
  const search = asked.toString();
  const answer = await request('GET', search ? `${path}?${search}` : path, null, { timeout });
  return answer !== null && typeof answer === 'object' ? answer : {};
}

/** Whole milliseconds; none for a span without that end. */
function moment(ms: number | undefined): number | null {
  return ms ? Math.floor(ms) : null;
}

async function avgQuotes(pairs: string[]): Promise<Record<string, ServerAverage | undefined>> {
  const { quotes } = await ask<{ quotes: Record<string, ServerAverage> }>('/avg/quotes', { s: pairs.join(',') }, 9000);
  return Object.assign(Object.create(null), quotes);
}

const avgCandles: ServerClient['avgCandles'] = async (pair, tf, from, to, age) => {
  const query = { s: pair, tf, from: moment(from), to: moment(to), age };
  const answer = await ask<{ candles: Awaited<ReturnType<ServerClient['avgCandles']>> }>(
    '/avg/candles',
    query,
    age ? 20_000 : 12_000,
  );
  return answer.candles ?? [];
};

const candles: ServerClient['candles'] = async (symbol, tf, from, to, limit = 1000) => {
  const query = { s: symbol, tf, from: moment(from), to: moment(to), limit };
  const answer = await ask<{ candles: (number | null)[][] }>('/candles', query, 12_000);
  return (answer.candles ?? []).map(([t, o, h, l, c, v]) => [
    Number(t),
    Number(o),
    Number(h),
    Number(l),
    Number(c),
    typeof v === 'number' && Number.isFinite(v) && v >= 0 ? v : null,
  ]);
};

export const marketPaths = {
  avgQuotes,
  avgCandles,
  candles,
  fxBanks: (currency?: string): Promise<unknown> => ask('/fx/banks', { cur: currency }, 12_000),
  fxRate: (bank: number | string): Promise<unknown> => ask('/fx/rate', { bank }, 12_000),
};
