import { type Pair, pair, pairs } from '../coins';
import { amount, candles, getDailyTicker, json, number, price, type SimulatedService } from '../service';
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

function answer(data: readonly unknown[]) {
  return json({ code: '0', msg: '', data });
}

function ticker(listed: Pair, now: number) {
  const day = getDailyTicker(listed, now);
  return {
    instType: 'SPOT',
    instId: listed.sym,
    last: price(day.c),
    open24h: price(day.o),
    high24h: price(day.h),
    low24h: price(day.l),
    volCcy24h: amount(day.turnover),
    vol24h: amount(day.v),
    ts: String(now),
  };
}

export const okx: SimulatedService = ({ path, query, now }) => {
  if (path === '/api/v5/market/tickers') return answer(pairs('okx').map((listed) => ticker(listed, now)));
  const found = pair('okx', query.get('instId'));
  if (!found)
    return json({ code: '51001', msg: "Instrument ID, Instrument ID code, or Spread ID doesn't exist.", data: [] });
  if (path === '/api/v5/market/ticker') return answer([ticker(found, now)]);
  if (path === '/api/v5/market/trades') {
    return answer(
      generateLatestTrades(found, now, Math.min(500, number(query.get('limit')) ?? 100))
        .toReversed()
        .map(({ id, t, p, q, buy }) => ({
          instId: found.sym,
          tradeId: String(id),
          px: price(p),
          sz: amount(q),
          side: buy ? 'buy' : 'sell',
          ts: String(t),
        })),
    );
  }
  const page = PAGES[path];
  if (!page) return undefined;
  const tf = INTERVALS[query.get('bar') ?? '1m'];
  if (!tf) return json({ code: '51000', msg: 'Parameter bar error', data: [] });
  // "after" requests older candles and "before" newer ones. Neither includes the candle at the given time.
  const [after, before] = [number(query.get('after')), number(query.get('before'))];
  const span = {
    from: before === undefined ? undefined : before + 1,
    to: after === undefined ? undefined : after - 1,
    limit: Math.min(page, number(query.get('limit')) ?? 100),
    keep: 'newest',
  } as const;
  return answer(
    candles(found, tf, span, now)
      .toReversed()
      .map(({ t, end, o, h, l, c, v }) => {
        const turnover = amount((v * (o + c)) / 2);
        return [
          String(t),
          price(o),
          price(h),
          price(l),
          price(c),
          amount(v),
          turnover,
          turnover,
          end <= now ? '1' : '0',
        ];
      }),
  );
};
