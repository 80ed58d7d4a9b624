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
  '1s': '1s',
  '1m': '1m',
  '5m': '5m',
  '15m': '15m',
  '30m': '30m',
  '1H': '1h',
  '4H': '4h',
  '1Dutc': '1D',
  '1Wutc': '1W',
};
const PAGES: Readonly<Record<string, number>> = {
  '/api/v5/market/candles': 300,
  '/api/v5/market/history-candles': 100,
};

function createResponse(data: readonly unknown[]) {
  return createJsonResponse({ code: '0', msg: '', data });
}

function createTicker(listed: Pair, now: number) {
  const day = getDailyTicker(listed, now);
  return {
    instType: 'SPOT',
    instId: listed.sym,
    last: formatPrice(day.c),
    open24h: formatPrice(day.o),
    high24h: formatPrice(day.h),
    low24h: formatPrice(day.l),
    volCcy24h: formatAmount(day.turnover),
    vol24h: formatAmount(day.v),
    ts: String(now),
  };
}

export const okx: SimulatedService = ({ path, query, now }) => {
  if (path === '/api/v5/market/tickers')
    return createResponse(listPairsOnExchange('okx').map((listed) => createTicker(listed, now)));
  const found = findPairOnExchange('okx', query.get('instId'));
  if (!found)
    return createJsonResponse({
      code: '51001',
      msg: "Instrument ID, Instrument ID code, or Spread ID doesn't exist.",
      data: [],
    });
  if (path === '/api/v5/market/ticker') return createResponse([createTicker(found, now)]);
  if (path === '/api/v5/market/trades') {
    return createResponse(
      generateLatestTrades(found, now, Math.min(500, parseQueryNumber(query.get('limit')) ?? 100))
        .toReversed()
        .map(({ id, t, p, q, buy }) => ({
          instId: found.sym,
          tradeId: String(id),
          px: formatPrice(p),
          sz: formatAmount(q),
          side: buy ? 'buy' : 'sell',
          ts: String(t),
        })),
    );
  }
  const page = PAGES[path];
  if (!page) return undefined;
  const tf = INTERVALS[query.get('bar') ?? '1m'];
  if (!tf) return createJsonResponse({ code: '51000', msg: 'Parameter bar error', data: [] });
  // "after" requests older candles and "before" newer ones. Neither includes the candle at the given time.
  const [after, before] = [parseQueryNumber(query.get('after')), parseQueryNumber(query.get('before'))];
  const span = {
    from: before === undefined ? undefined : before + 1,
    to: after === undefined ? undefined : after - 1,
    limit: Math.min(page, parseQueryNumber(query.get('limit')) ?? 100),
    keep: 'newest',
  } as const;
  return createResponse(
    generateCandles(found, tf, span, now)
      .toReversed()
      .map(({ t, end, o, h, l, c, v }) => {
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
          end <= now ? '1' : '0',
        ];
      }),
  );
};
