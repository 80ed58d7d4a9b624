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
  '1min': '1m',
  '5min': '5m',
  '15min': '15m',
  '30min': '30m',
  '1h': '1h',
  '4h': '4h',
  '1day': '1D',
  '1week': '1W',
  '1Dutc': '1D',
  '1Wutc': '1W',
};
const PAGES: Readonly<Record<string, number>> = { '1D': 300, '1W': 100 };
const HISTORY_PAGE = 200;
/**
 * How many days back Bitget's endpoint for recent candles reaches, by timeframe; 30 for the others. Older candles are
 * available only from its endpoint for historical candles.
 */
const DAYS_BACK: Readonly<Record<string, number>> = { '1h': 60, '4h': 240, '1D': 300, '1W': 700 };

function createResponse(data: unknown, now: number) {
  return createJsonResponse({ code: '00000', msg: 'success', requestTime: now, data });
}

function createTicker(listed: Pair, now: number) {
  const day = getDailyTicker(listed, now);
  return {
    symbol: listed.sym,
    open: formatPrice(day.o),
    high24h: formatPrice(day.h),
    low24h: formatPrice(day.l),
    lastPr: formatPrice(day.c),
    change24h: day.change.toFixed(5),
    baseVolume: formatAmount(day.v),
    quoteVolume: formatAmount(day.turnover),
    usdtVolume: formatAmount(day.turnover),
    ts: String(now),
  };
}

export const bitget: SimulatedService = ({ path, query, now }) => {
  const symbol = query.get('symbol');
  const found = findPairOnExchange('bitget', symbol);
  if (symbol !== null && !found) {
    return createJsonResponse(
      { code: '40034', msg: `Parameter ${symbol} does not exist`, requestTime: now, data: null },
      400,
    );
  }
  switch (path) {
    case '/api/v2/spot/market/tickers':
      return createResponse(
        (found ? [found] : listPairsOnExchange('bitget')).map((listed) => createTicker(listed, now)),
        now,
      );
    case '/api/v2/spot/market/candles':
    case '/api/v2/spot/market/history-candles': {
      const granularity = query.get('granularity') ?? '';
      const tf = INTERVALS[granularity];
      if (!found || !tf)
        return createJsonResponse(
          { code: '40020', msg: 'Parameter granularity error', requestTime: now, data: null },
          400,
        );
      const history = path.endsWith('history-candles');
      const limit = Math.min(
        history ? HISTORY_PAGE : 1000,
        PAGES[tf] ?? 1000,
        parseQueryNumber(query.get('limit')) ?? 100,
      );
      const reach = now - (DAYS_BACK[tf] ?? 30) * DAY;
      const span = {
        from: history ? undefined : Math.max(reach, parseQueryNumber(query.get('startTime')) ?? 0),
        to: parseQueryNumber(query.get('endTime')),
        limit,
        keep: 'newest',
        early: granularity.endsWith('utc') ? 0 : getSingaporeCandleOffsetMs(tf),
      } as const;
      return createResponse(
        generateCandles(found, tf, span, now).map(({ t, o, h, l, c, v }) => {
          const turnover = formatAmount((v * (o + c)) / 2);
          return [
            String(t),
            formatPrice(o),
            formatPrice(h),
            formatPrice(l),
            formatPrice(c),
            formatAmount(v),
            turnover,
            turnover,
          ];
        }),
        now,
      );
    }
    default:
      return undefined;
  }
};
