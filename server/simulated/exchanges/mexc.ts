import { DAY } from '../../../src/foundation/time/durations';
import { aggregatedTrades, toBinanceKline, createBinanceError } from './binance';
import { pair, pairs } from '../coins';
import { amount, candles, getDailyTicker, json, number, price, type SimulatedService } from '../service';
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
    return json(pairs('mexc').map((listed) => ({ symbol: listed.sym, price: price(listed.at(now)) })));
  }
  const found = pair('mexc', query.get('symbol'));
  if (!found) return createBinanceError('Invalid symbol.', -1121);
  switch (path) {
    case '/api/v3/ticker/price':
      return json({ symbol: found.sym, price: price(found.at(now)) });
    case '/api/v3/ticker/24hr': {
      const day = getDailyTicker(found, now);
      // Unlike other exchanges, MEXC gives `priceChangePercent` as a fraction.
      return json({
        symbol: found.sym,
        priceChange: price(Math.abs(day.c - day.o)),
        priceChangePercent: day.change.toFixed(4),
        lastPrice: price(day.c),
        openPrice: price(day.o),
        highPrice: price(day.h),
        lowPrice: price(day.l),
        volume: amount(day.v),
        quoteVolume: amount(day.turnover),
        openTime: now - DAY,
        closeTime: now,
      });
    }
    case '/api/v3/aggTrades':
      // MEXC's trades have no ids, and their times are in whole seconds.
      return json(
        aggregatedTrades(found, request).map((trade) => ({
          ...trade,
          a: null,
          f: null,
          l: null,
          T: trade.T - (trade.T % 1000),
        })),
      );
    case '/api/v3/trades':
      return json(
        generateLatestTrades(found, now, Math.min(1000, number(query.get('limit')) ?? 500))
          .toReversed()
          .map(({ t, p, q, buy }) => ({
            id: null,
            price: price(p),
            qty: amount(q),
            quoteQty: amount(p * q),
            time: t,
            isBuyerMaker: !buy,
            isBestMatch: true,
          })),
      );
    case '/api/v3/klines': {
      const tf = INTERVALS[query.get('interval') ?? ''];
      if (!tf) return createBinanceError('Invalid interval.', -1121);
      const from = number(query.get('startTime'));
      const limit = Math.min(PAGE, number(query.get('limit')) ?? PAGE);
      const span = {
        from,
        to: number(query.get('endTime')),
        limit,
        keep: from === undefined ? 'newest' : 'oldest',
      } as const;
      return json(candles(found, tf, span, now).map(toBinanceKline));
    }
    default:
      return undefined;
  }
};
