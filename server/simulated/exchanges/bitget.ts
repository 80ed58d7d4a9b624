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
 * How many days back the path for recent candles reaches. Older candles are available only from the path for history.
 */
const DAYS_BACK: Readonly<Record<string, number>> = { '1h': 60, '4h': 240, '1D': 300, '1W': 700 };

function answer(data: unknown, now: number) {
  return json({ code: '00000', msg: 'success', requestTime: now, data });
}

function ticker(listed: Pair, now: number) {
  const day = getDailyTicker(listed, now);
  return {
    symbol: listed.sym,
    open: price(day.o),
    high24h: price(day.h),
    low24h: price(day.l),
    lastPr: price(day.c),
    change24h: day.change.toFixed(5),
    baseVolume: amount(day.v),
    quoteVolume: amount(day.turnover),
    usdtVolume: amount(day.turnover),
    ts: String(now),
  };
}

export const bitget: SimulatedService = ({ path, query, now }) => {
  const symbol = query.get('symbol');
  const found = pair('bitget', symbol);
  if (symbol !== null && !found) {
    return json({ code: '40034', msg: `Parameter ${symbol} does not exist`, requestTime: now, data: null }, 400);
  }
  switch (path) {
    case '/api/v2/spot/market/tickers':
      return answer(
        (found ? [found] : pairs('bitget')).map((listed) => ticker(listed, now)),
        now,
      );
    case '/api/v2/spot/market/candles':
    case '/api/v2/spot/market/history-candles': {
      const granularity = query.get('granularity') ?? '';
      const tf = INTERVALS[granularity];
      if (!found || !tf)
        return json({ code: '40020', msg: 'Parameter granularity error', requestTime: now, data: null }, 400);
      const history = path.endsWith('history-candles');
      const limit = Math.min(history ? HISTORY_PAGE : 1000, PAGES[tf] ?? 1000, number(query.get('limit')) ?? 100);
      const reach = now - (DAYS_BACK[tf] ?? 30) * DAY;
      const span = {
        from: history ? undefined : Math.max(reach, number(query.get('startTime')) ?? 0),
        to: number(query.get('endTime')),
        limit,
        keep: 'newest',
        early: granularity.endsWith('utc') ? 0 : getSingaporeDayOffset(tf),
      } as const;
      return answer(
        candles(found, tf, span, now).map(({ t, o, h, l, c, v }) => {
          const turnover = amount((v * (o + c)) / 2);
          return [String(t), price(o), price(h), price(l), price(c), amount(v), turnover, turnover];
        }),
        now,
      );
    }
    default:
      return undefined;
  }
};
