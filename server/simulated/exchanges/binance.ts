import { DAY } from '../../../src/foundation/time/durations';
import { type Pair, findPairOnExchange, listPairsOnExchange } from '../coins';
import {
  formatAmount,
  type ServiceResponse,
  type ServiceRequest,
  generateCandles,
  getDailyTicker,
  createJsonResponse,
  parseQueryNumber,
  formatPrice,
  type SimulatedService,
  type SimulatedCandle,
} from '../service';
import { generateLatestTrades } from './trades';

const INTERVALS: Readonly<Record<string, string>> = {
  '1s': '1s',
  '1m': '1m',
  '5m': '5m',
  '15m': '15m',
  '30m': '30m',
  '1h': '1h',
  '4h': '4h',
  '1d': '1D',
  '1w': '1W',
};

export function createBinanceError(msg: string, code: number): ServiceResponse {
  return createJsonResponse({ code, msg }, 400);
}

export function toBinanceKline({ t, end, o, h, l, c, v }: SimulatedCandle) {
  return [
    t,
    formatPrice(o),
    formatPrice(h),
    formatPrice(l),
    formatPrice(c),
    formatAmount(v),
    end - 1,
    formatAmount((v * (o + c)) / 2),
  ];
}

export function createAggregatedTrades(tradedPair: Pair, { query, now }: ServiceRequest) {
  return generateLatestTrades(tradedPair, now, Math.min(1000, parseQueryNumber(query.get('limit')) ?? 500)).map(
    ({ id, t, p, q, buy }) => ({
      a: id,
      p: formatPrice(p),
      q: formatAmount(q),
      f: id,
      l: id,
      T: t,
      m: !buy,
      M: true,
    }),
  );
}

function createTicker(found: Pair, now: number) {
  const day = getDailyTicker(found, now);
  return {
    symbol: found.sym,
    priceChange: formatPrice(Math.abs(day.c - day.o)),
    priceChangePercent: (day.change * 100).toFixed(3),
    lastPrice: formatPrice(day.c),
    openPrice: formatPrice(day.o),
    highPrice: formatPrice(day.h),
    lowPrice: formatPrice(day.l),
    volume: formatAmount(day.v),
    quoteVolume: formatAmount(day.turnover),
    openTime: now - DAY,
    closeTime: now,
  };
}

export const binance: SimulatedService = (request) => {
  const { path, query, now } = request;
  const onlyTraded = query.get('symbolStatus') === 'TRADING';
  if (path === '/api/v3/ticker/price' && !query.has('symbol')) {
    const wanted = listPairsOnExchange('binance').filter(({ closed = Infinity }) => closed > now || !onlyTraded);
    return createJsonResponse(wanted.map((listed) => ({ symbol: listed.sym, price: formatPrice(listed.at(now)) })));
  }
  const found = findPairOnExchange('binance', query.get('symbol'));
  if (!found) return createBinanceError('Invalid symbol.', -1121);
  if ((found.closed ?? Infinity) <= now && onlyTraded)
    return createBinanceError('The symbol is not in the status that was asked for.', -1220);
  switch (path) {
    case '/api/v3/ticker/price':
      return createJsonResponse({ symbol: found.sym, price: formatPrice(found.at(now)) });
    case '/api/v3/ticker/24hr':
      return createJsonResponse(createTicker(found, now));
    case '/api/v3/aggTrades':
      return createJsonResponse(createAggregatedTrades(found, request));
    case '/api/v3/klines': {
      const tf = INTERVALS[query.get('interval') ?? ''];
      if (!tf) return createBinanceError('Invalid interval.', -1120);
      const from = parseQueryNumber(query.get('startTime'));
      const limit = Math.min(1000, parseQueryNumber(query.get('limit')) ?? 500);
      const span = {
        from,
        to: parseQueryNumber(query.get('endTime')),
        limit,
        keep: from === undefined ? 'newest' : 'oldest',
      } as const;
      return createJsonResponse(generateCandles(found, tf, span, now).map(toBinanceKline));
    }
    default:
      return undefined;
  }
};
