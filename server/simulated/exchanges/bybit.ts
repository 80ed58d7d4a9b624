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
import { generateLatestTrades } from './trades';

const INTERVALS: Readonly<Record<string, string>> = {
  '1': '1m',
  '5': '5m',
  '15': '15m',
  '30': '30m',
  '60': '1h',
  '240': '4h',
  D: '1D',
  W: '1W',
};

function createResponse(list: readonly unknown[], now: number) {
  return createJsonResponse({
    retCode: 0,
    retMsg: 'OK',
    result: { category: 'spot', list },
    retExtInfo: {},
    time: now,
  });
}

function createErrorResponse(retMsg: string, now: number) {
  return createJsonResponse({ retCode: 10001, retMsg, result: {}, retExtInfo: {}, time: now });
}

function createTicker(listed: Pair, now: number) {
  const day = getDailyTicker(listed, now);
  return {
    symbol: listed.sym,
    lastPrice: formatPrice(day.c),
    prevPrice24h: formatPrice(day.o),
    price24hPcnt: day.change.toFixed(4),
    highPrice24h: formatPrice(day.h),
    lowPrice24h: formatPrice(day.l),
    turnover24h: formatAmount(day.turnover),
    volume24h: formatAmount(day.v),
  };
}

export const bybit: SimulatedService = ({ path, query, now }) => {
  const found = findPairOnExchange('bybit', query.get('symbol'));
  if (!found && (query.has('symbol') || path !== '/v5/market/tickers'))
    return createErrorResponse('Not supported symbols', now);
  switch (path) {
    case '/v5/market/tickers':
      return createResponse(
        (found ? [found] : listPairsOnExchange('bybit')).map((listed) => createTicker(listed, now)),
        now,
      );
    case '/v5/market/kline': {
      const tf = INTERVALS[query.get('interval') ?? ''];
      if (!found || !tf) return createErrorResponse('Invalid period!', now);
      const limit = Math.min(1000, parseQueryNumber(query.get('limit')) ?? 200);
      const span = {
        from: parseQueryNumber(query.get('start')),
        to: parseQueryNumber(query.get('end')),
        limit,
        keep: 'newest',
      } as const;
      return createResponse(
        generateCandles(found, tf, span, now)
          .toReversed()
          .map(({ t, o, h, l, c, v }) => [
            String(t),
            formatPrice(o),
            formatPrice(h),
            formatPrice(l),
            formatPrice(c),
            formatAmount(v),
            formatAmount((v * (o + c)) / 2),
          ]),
        now,
      );
    }
    case '/v5/market/recent-trade':
      if (!found) return createErrorResponse('Not supported symbols', now);
      return createResponse(
        generateLatestTrades(found, now, Math.min(60, parseQueryNumber(query.get('limit')) ?? 60))
          .toReversed()
          .map(({ id, t, p, q, buy }) => ({
            execId: String(id),
            symbol: found.sym,
            price: formatPrice(p),
            size: formatAmount(q),
            side: buy ? 'Buy' : 'Sell',
            time: String(t),
            isBlockTrade: false,
          })),
        now,
      );
    default:
      return undefined;
  }
};
