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

const INTERVALS: Readonly<Record<string, readonly [tf: string, seconds: number]>> = {
  '1m': ['1m', 60],
  '5m': ['5m', 300],
  '15m': ['15m', 900],
  '30m': ['30m', 1800],
  '1h': ['1h', 3600],
  '4h': ['4h', 14_400],
  '1d': ['1D', 86_400],
  '7d': ['1W', 604_800],
};
const MAX_CANDLES_BACK = 10_000;

function createErrorResponse(label: string, message: string) {
  return createJsonResponse({ label, message }, 400);
}

function createTicker(listed: Pair, now: number) {
  const day = getDailyTicker(listed, now);
  return {
    currency_pair: listed.sym,
    last: formatPrice(day.c),
    change_percentage: (day.change * 100).toFixed(2),
    base_volume: formatAmount(day.v),
    quote_volume: formatAmount(day.turnover),
    high_24h: formatPrice(day.h),
    low_24h: formatPrice(day.l),
  };
}

export const gate: SimulatedService = ({ path, query, now }) => {
  const symbol = query.get('currency_pair');
  const found = findPairOnExchange('gate', symbol);
  if (symbol !== null && !found) return createErrorResponse('INVALID_CURRENCY_PAIR', `invalid currency_pair ${symbol}`);
  switch (path) {
    case '/api/v4/spot/tickers':
      return createJsonResponse(
        (found ? [found] : listPairsOnExchange('gate')).map((listed) => createTicker(listed, now)),
      );
    case '/api/v4/spot/candlesticks': {
      const [tf, length] = INTERVALS[query.get('interval') ?? '30m'] ?? [];
      if (!found || !tf || !length) return createErrorResponse('INVALID_PARAM_VALUE', 'Invalid interval');
      const [from, to] = [parseQueryNumber(query.get('from')), parseQueryNumber(query.get('to'))];
      if (from !== undefined && (now / 1000 - from) / length > MAX_CANDLES_BACK) {
        return createErrorResponse(
          'INVALID_PARAM_VALUE',
          'Candlestick too long ago. Maximum 10000 points ago are allowed',
        );
      }
      const span = {
        from: from && from * 1000,
        to: to && to * 1000,
        limit: Math.min(1000, parseQueryNumber(query.get('limit')) ?? 1000),
        keep: 'oldest',
      } as const;
      return createJsonResponse(
        generateCandles(found, tf, span, now).map(({ t, end, o, h, l, c, v }) => [
          String(t / 1000),
          formatAmount((v * (o + c)) / 2),
          formatPrice(c),
          formatPrice(h),
          formatPrice(l),
          formatPrice(o),
          formatAmount(v),
          String(end <= now),
        ]),
      );
    }
    default:
      return undefined;
  }
};
