import { DAY } from '../../../src/foundation/time/durations';
import { type Pair, pair, pairs } from '../coins';
import {
  amount,
  type ServiceAnswer,
  type ServiceRequest,
  candles,
  getDailyTicker,
  json,
  number,
  price,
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

export function createBinanceError(msg: string, code: number): ServiceAnswer {
  return json({ code, msg }, 400);
}

export function toBinanceKline({ t, end, o, h, l, c, v }: SimulatedCandle) {
  return [t, price(o), price(h), price(l), price(c), amount(v), end - 1, amount((v * (o + c)) / 2)];
}

export function aggregatedTrades(found: Pair, { query, now }: ServiceRequest) {
  return generateLatestTrades(found, now, Math.min(1000, number(query.get('limit')) ?? 500)).map(
    ({ id, t, p, q, buy }) => ({
      a: id,
      p: price(p),
      q: amount(q),
      f: id,
      l: id,
      T: t,
      m: !buy,
      M: true,
    }),
  );
}

function ticker(found: Pair, now: number) {
  const day = getDailyTicker(found, now);
  return {
    symbol: found.sym,
    priceChange: price(Math.abs(day.c - day.o)),
    priceChangePercent: (day.change * 100).toFixed(3),
    lastPrice: price(day.c),
    openPrice: price(day.o),
    highPrice: price(day.h),
    lowPrice: price(day.l),
    volume: amount(day.v),
    quoteVolume: amount(day.turnover),
    openTime: now - DAY,
    closeTime: now,
  };
}

export const binance: SimulatedService = (request) => {
  const { path, query, now } = request;
  const onlyTraded = query.get('symbolStatus') === 'TRADING';
  if (path === '/api/v3/ticker/price' && !query.has('symbol')) {
    const wanted = pairs('binance').filter(({ closed }) => !closed || !onlyTraded);
    return json(wanted.map((listed) => ({ symbol: listed.sym, price: price(listed.at(now)) })));
  }
  const found = pair('binance', query.get('symbol'));
  if (!found) return createBinanceError('Invalid symbol.', -1121);
  if (found.closed && onlyTraded)
    return createBinanceError('The symbol is not in the status that was asked for.', -1220);
  switch (path) {
    case '/api/v3/ticker/price':
      return json({ symbol: found.sym, price: price(found.at(now)) });
    case '/api/v3/ticker/24hr':
      return json(ticker(found, now));
    case '/api/v3/aggTrades':
      return json(aggregatedTrades(found, request));
    case '/api/v3/klines': {
      const tf = INTERVALS[query.get('interval') ?? ''];
      if (!tf) return createBinanceError('Invalid interval.', -1120);
      const from = number(query.get('startTime'));
      const limit = Math.min(1000, number(query.get('limit')) ?? 500);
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
