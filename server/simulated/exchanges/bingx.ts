import { DAY } from '../../../src/foundation/time/durations';
import { type Pair, pair, pairs } from '../coins';
import {
  amount,
  getSingaporeDayOffset,
  candles,
  getDailyTicker,
  json,
  number,
  price,
  type SimulatedService,
} from '../service';

const INTERVALS: Readonly<Record<string, string>> = {
  '1m': '1m',
  '5m': '5m',
  '15m': '15m',
  '30m': '30m',
  '1h': '1h',
  '4h': '4h',
  '1d': '1D',
  '1w': '1W',
};

function ticker(listed: Pair, now: number) {
  const day = getDailyTicker(listed, now);
  return {
    symbol: listed.sym,
    openPrice: price(day.o),
    highPrice: price(day.h),
    lowPrice: price(day.l),
    lastPrice: price(day.c),
    volume: amount(day.v),
    quoteVolume: amount(day.turnover),
    openTime: now - DAY,
    closeTime: now,
    priceChangePercent: `${(day.change * 100).toFixed(2)}%`,
  };
}

export const bingx: SimulatedService = ({ path, query, now }) => {
  const answer = (data: unknown) => json({ code: 0, timestamp: now, data });
  const symbol = query.get('symbol');
  const found = pair('bingx', symbol);
  if (symbol !== null && !found) return json({ code: 100204, msg: 'symbol not exists', timestamp: now });
  switch (path) {
    case '/openApi/spot/v1/ticker/24hr':
      return answer((found ? [found] : pairs('bingx')).map((listed) => ticker(listed, now)));
    case '/openApi/spot/v1/market/kline':
    case '/openApi/spot/v2/market/kline': {
      const tf = INTERVALS[query.get('interval') ?? ''];
      if (!found || !tf) return json({ code: 100400, msg: 'interval invalid', timestamp: now });
      const limit = Math.min(1000, number(query.get('limit')) ?? 500);
      const span = {
        from: number(query.get('startTime')),
        to: number(query.get('endTime')),
        limit,
        keep: 'newest',
        early: query.get('timeZone') === '0' ? 0 : getSingaporeDayOffset(tf),
      } as const;
      return answer(
        candles(found, tf, span, now)
          .toReversed()
          .map(({ t, end, o, h, l, c, v }) => [
            t,
            ...[o, h, l, c].map((value) => Number(price(value))),
            Number(amount(v)),
            end - 1,
            Number(amount((v * (o + c)) / 2)),
          ]),
      );
    }
    default:
      return undefined;
  }
};
