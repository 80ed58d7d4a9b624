import { type Pair, pair, pairs } from '../coins';
import { amount, candles, getDailyTicker, json, number, price, type SimulatedService } from '../service';

const INTERVALS: Readonly<Record<string, string>> = {
  '1min': '1m',
  '5min': '5m',
  '15min': '15m',
  '30min': '30m',
  '1hour': '1h',
  '4hour': '4h',
  '1day': '1D',
  '1week': '1W',
};

function answer(data: unknown) {
  return json({ code: '200000', data });
}

function ticker(listed: Pair, now: number) {
  const day = getDailyTicker(listed, now);
  return {
    symbol: listed.sym,
    last: price(day.c),
    changeRate: day.change.toFixed(4),
    changePrice: (Number(price(day.c)) - Number(price(day.o))).toFixed(12),
    high: price(day.h),
    low: price(day.l),
    vol: amount(day.v),
    volValue: amount(day.turnover),
  };
}

export const kucoin: SimulatedService = ({ path, query, now }) => {
  if (path === '/api/v1/market/allTickers') {
    return answer({ time: now, ticker: pairs('kucoin').map((listed) => ticker(listed, now)) });
  }
  const found = pair('kucoin', query.get('symbol'));
  switch (path) {
    case '/api/v1/market/stats':
      // KuCoin also responds for unknown pairs, without figures.
      return answer(
        found
          ? { time: now, ...ticker(found, now) }
          : { time: now, symbol: query.get('symbol'), last: null, changePrice: null },
      );
    case '/api/v1/market/candles': {
      const tf = INTERVALS[query.get('type') ?? ''];
      if (!found || !tf) return json({ code: '400100', msg: 'This pair is not provided at present' });
      const [from, to] = [number(query.get('startAt')), number(query.get('endAt'))];
      const span = { from: from && from * 1000, to: to && to * 1000 - 1, limit: 1500, keep: 'newest' } as const;
      return answer(
        candles(found, tf, span, now)
          .toReversed()
          .map(({ t, o, h, l, c, v }) => [
            String(t / 1000),
            price(o),
            price(c),
            price(h),
            price(l),
            amount(v),
            amount((v * (o + c)) / 2),
          ]),
      );
    }
    default:
      return undefined;
  }
};
