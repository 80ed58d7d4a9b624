import { DAY } from '../../../src/foundation/time/durations';
import { createAggregatedTrades, toBinanceKline, createBinanceError } from './binance';
import { findPairOnExchange, listPairsOnExchange } from '../coins';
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
  '1m': '1m',
  '5m': '5m',
  '15m': '15m',
  '30m': '30m',
  '60m': '1h',
  '4h': '4h',
  '1d': '1D',
  '1W': '1W',
};
/** The maximum number of candles per response, even if more are requested. */
const PAGE = 500;

export const mexc: SimulatedService = (request) => {
  const { path, query, now } = request;
  if (path === '/api/v3/ticker/price' && !query.has('symbol')) {
    return createJsonResponse(
      listPairsOnExchange('mexc').map((listed) => ({ symbol: listed.sym, price: formatPrice(listed.at(now)) })),
    );
  }
  const found = findPairOnExchange('mexc', query.get('symbol'));
  if (!found) return createBinanceError('Invalid symbol.', -1121);
  switch (path) {
    case '/api/v3/ticker/price':
      return createJsonResponse({ symbol: found.sym, price: formatPrice(found.at(now)) });
    case '/api/v3/ticker/24hr': {
      const day = getDailyTicker(found, now);
      // Unlike other exchanges, MEXC gives `priceChangePercent` as a fraction.
      return createJsonResponse({
        symbol: found.sym,
        priceChange: formatPrice(Math.abs(day.c - day.o)),
        priceChangePercent: day.change.toFixed(4),
        lastPrice: formatPrice(day.c),
        openPrice: formatPrice(day.o),
        highPrice: formatPrice(day.h),
        lowPrice: formatPrice(day.l),
        volume: formatAmount(day.v),
        quoteVolume: formatAmount(day.turnover),
        openTime: now - DAY,
        closeTime: now,
      });
    }
    case '/api/v3/aggTrades':
      // MEXC's trades have no ids, and their times are in whole seconds.
      return createJsonResponse(
        createAggregatedTrades(found, request).map((trade) => ({
          ...trade,
          a: null,
          f: null,
          l: null,
          T: trade.T - (trade.T % 1000),
        })),
      );
    case '/api/v3/trades':
      return createJsonResponse(
        generateLatestTrades(found, now, Math.min(1000, parseQueryNumber(query.get('limit')) ?? 500))
          .toReversed()
          .map(({ t, p, q, buy }) => ({
            id: null,
            price: formatPrice(p),
            qty: formatAmount(q),
            quoteQty: formatAmount(p * q),
            time: t,
            isBuyerMaker: !buy,
            isBestMatch: true,
          })),
      );
    case '/api/v3/klines': {
      const tf = INTERVALS[query.get('interval') ?? ''];
      if (!tf) return createBinanceError('Invalid interval.', -1121);
      const from = parseQueryNumber(query.get('startTime'));
      const limit = Math.min(PAGE, parseQueryNumber(query.get('limit')) ?? PAGE);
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
