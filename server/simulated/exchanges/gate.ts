import { type Pair, pair, pairs } from '../coins';
import { amount, candles, getDailyTicker, json, number, price, type SimulatedService } from '../service';

const INTERVALS: Readonly<Record<string, readonly [tf: string, seconds: number]>> = {
  '1m': ['1m', 60],
  '5m': ['5m', 300],
  '15m': ['15m', 900],
  '30m': ['30m', 1800],
  '1h': ['1h', 3600],
  '4h': ['4h', 14_400],
  '1d': ['1D', 86_400],
  '7d': ['1W', 604_800],
};
const POINTS_BACK = 10_000;

function refused(label: string, message: string) {
  return json({ label, message }, 400);
}

function ticker(listed: Pair, now: number) {
  const day = getDailyTicker(listed, now);
  return {
    currency_pair: listed.sym,
    last: price(day.c),
    change_percentage: (day.change * 100).toFixed(2),
    base_volume: amount(day.v),
    quote_volume: amount(day.turnover),
    high_24h: price(day.h),
    low_24h: price(day.l),
  };
}

export const gate: SimulatedService = ({ path, query, now }) => {
  const symbol = query.get('currency_pair');
  const found = pair('gate', symbol);
  if (symbol !== null && !found) return refused('INVALID_CURRENCY_PAIR', `invalid currency_pair ${symbol}`);
  switch (path) {
    case '/api/v4/spot/tickers':
      return json((found ? [found] : pairs('gate')).map((listed) => ticker(listed, now)));
    case '/api/v4/spot/candlesticks': {
      const [tf, length] = INTERVALS[query.get('interval') ?? '30m'] ?? [];
      if (!found || !tf || !length) return refused('INVALID_PARAM_VALUE', 'Invalid interval');
      const [from, to] = [number(query.get('from')), number(query.get('to'))];
      if (from !== undefined && (now / 1000 - from) / length > POINTS_BACK) {
        return refused('INVALID_PARAM_VALUE', 'Candlestick too long ago. Maximum 10000 points ago are allowed');
      }
      const span = {
        from: from && from * 1000,
        to: to && to * 1000,
        limit: Math.min(1000, number(query.get('limit')) ?? 1000),
        keep: 'oldest',
      } as const;
      return json(
        candles(found, tf, span, now).map(({ t, end, o, h, l, c, v }) => [
          String(t / 1000),
          amount((v * (o + c)) / 2),
          price(c),
          price(h),
          price(l),
          price(o),
          amount(v),
          String(end <= now),
        ]),
      );
    }
    default:
      return undefined;
  }
};
