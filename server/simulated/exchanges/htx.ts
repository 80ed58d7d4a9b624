import { type Pair, findPairOnExchange, listPairsOnExchange } from '../coins';
import {
  getSingaporeCandleOffsetMs,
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
  '60min': '1h',
  '4hour': '4h',
  '1day': '1D',
  '1week': '1W',
};

function createTicker(listed: Pair, now: number) {
  const day = getDailyTicker(listed, now);
  const [open, high, low, close] = [day.o, day.h, day.l, day.c].map((value) => Number(formatPrice(value)));
  return { symbol: listed.sym, open, high, low, close, amount: day.v, vol: day.turnover };
}

export const htx: SimulatedService = ({ path, query, now }) => {
  if (path === '/market/tickers') {
    return createJsonResponse({
      status: 'ok',
      ts: now,
      data: listPairsOnExchange('htx').map((listed) => createTicker(listed, now)),
    });
  }
  const found = findPairOnExchange('htx', query.get('symbol'));
  if (!found)
    return createJsonResponse({
      status: 'error',
      'err-code': 'invalid-parameter',
      'err-msg': 'invalid symbol',
      ts: now,
      data: null,
    });
  switch (path) {
    case '/market/detail/merged':
      return createJsonResponse({
        ch: `market.${found.sym}.detail.merged`,
        status: 'ok',
        ts: now,
        tick: createTicker(found, now),
      });
    case '/market/history/kline': {
      const tf = INTERVALS[query.get('period') ?? ''];
      if (!tf)
        return createJsonResponse({
          status: 'error',
          'err-code': 'invalid-parameter',
          'err-msg': 'invalid period',
          ts: now,
          data: null,
        });
      const limit = Math.min(2000, parseQueryNumber(query.get('size')) ?? 150);
      return createJsonResponse({
        ch: `market.${found.sym}.kline.${query.get('period')}`,
        status: 'ok',
        ts: now,
        data: generateCandles(found, tf, { limit, keep: 'newest', early: getSingaporeCandleOffsetMs(tf) }, now)
          .toReversed()
          .map(({ t, o, h, l, c, v }) => {
            const [open, high, low, close] = [o, h, l, c].map((value) => Number(formatPrice(value)));
            return { id: t / 1000, open, close, low, high, amount: v, vol: (v * (o + c)) / 2, count: Math.ceil(v) };
          }),
      });
    }
    default:
      return undefined;
  }
};
