import { DAY } from '../../../src/foundation/time/durations';
import { type Pair, findPairOnExchange, listPairsOnExchange } from '../coins';
import {
  formatAmount,
  getSingaporeCandleOffsetMs,
  generateCandles,
  getDailyTicker,
  createJsonResponse,
  parseQueryNumber,
  formatPrice,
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

function createTicker(listed: Pair, now: number) {
  const day = getDailyTicker(listed, now);
  return {
    symbol: listed.sym,
    openPrice: formatPrice(day.o),
    highPrice: formatPrice(day.h),
    lowPrice: formatPrice(day.l),
    lastPrice: formatPrice(day.c),
    volume: formatAmount(day.v),
    quoteVolume: formatAmount(day.turnover),
    openTime: now - DAY,
    closeTime: now,
    priceChangePercent: `${(day.change * 100).toFixed(2)}%`,
  };
}

export const bingx: SimulatedService = ({ path, query, now }) => {
  const answer = (data: unknown) => createJsonResponse({ code: 0, timestamp: now, data });
  const symbol = query.get('symbol');
  const found = findPairOnExchange('bingx', symbol);
  if (symbol !== null && !found) return createJsonResponse({ code: 100204, msg: 'symbol not exists', timestamp: now });
  switch (path) {
    case '/openApi/spot/v1/ticker/24hr':
      return answer((found ? [found] : listPairsOnExchange('bingx')).map((listed) => createTicker(listed, now)));
    case '/openApi/spot/v1/market/kline':
    case '/openApi/spot/v2/market/kline': {
      const tf = INTERVALS[query.get('interval') ?? ''];
      if (!found || !tf) return createJsonResponse({ code: 100400, msg: 'interval invalid', timestamp: now });
      const limit = Math.min(1000, parseQueryNumber(query.get('limit')) ?? 500);
      const span = {
        from: parseQueryNumber(query.get('startTime')),
        to: parseQueryNumber(query.get('endTime')),
        limit,
        keep: 'newest',
        early: query.get('timeZone') === '0' ? 0 : getSingaporeCandleOffsetMs(tf),
      } as const;
      return answer(
        generateCandles(found, tf, span, now)
          .toReversed()
          .map(({ t, end, o, h, l, c, v }) => [
            t,
            ...[o, h, l, c].map((value) => Number(formatPrice(value))),
            Number(formatAmount(v)),
            end - 1,
            Number(formatAmount((v * (o + c)) / 2)),
          ]),
      );
    }
    default:
      return undefined;
  }
};
