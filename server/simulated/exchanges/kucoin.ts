import { type Pair, findPairOnExchange, listPairsOnExchange } from '../coins';
import {
  formatAmount,
  generateCandles,
  getDailyTicker,
  createJsonResponse,
  parseQueryNumber,
  formatPrice,
  type SimulatedService,
} from '../service';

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

function createResponse(data: unknown) {
  return createJsonResponse({ code: '200000', data });
}

function createTicker(listed: Pair, now: number) {
  const day = getDailyTicker(listed, now);
  return {
    symbol: listed.sym,
    last: formatPrice(day.c),
    changeRate: day.change.toFixed(4),
    changePrice: (Number(formatPrice(day.c)) - Number(formatPrice(day.o))).toFixed(12),
    high: formatPrice(day.h),
    low: formatPrice(day.l),
    vol: formatAmount(day.v),
    volValue: formatAmount(day.turnover),
  };
}

export const kucoin: SimulatedService = ({ path, query, now }) => {
  if (path === '/api/v1/market/allTickers') {
    return createResponse({
      time: now,
      ticker: listPairsOnExchange('kucoin').map((listed) => createTicker(listed, now)),
    });
  }
  const found = findPairOnExchange('kucoin', query.get('symbol'));
  switch (path) {
    case '/api/v1/market/stats':
      // KuCoin also responds for unknown pairs, without figures.
      return createResponse(
        found
          ? { time: now, ...createTicker(found, now) }
          : { time: now, symbol: query.get('symbol'), last: null, changePrice: null },
      );
    case '/api/v1/market/candles': {
      const tf = INTERVALS[query.get('type') ?? ''];
      if (!found || !tf) return createJsonResponse({ code: '400100', msg: 'This pair is not provided at present' });
      const [from, to] = [parseQueryNumber(query.get('startAt')), parseQueryNumber(query.get('endAt'))];
      const span = { from: from && from * 1000, to: to && to * 1000 - 1, limit: 1500, keep: 'newest' } as const;
      return createResponse(
        generateCandles(found, tf, span, now)
          .toReversed()
          .map(({ t, o, h, l, c, v }) => [
            String(t / 1000),
            formatPrice(o),
            formatPrice(c),
            formatPrice(h),
            formatPrice(l),
            formatAmount(v),
            formatAmount((v * (o + c)) / 2),
          ]),
      );
    }
    default:
      return undefined;
  }
};
