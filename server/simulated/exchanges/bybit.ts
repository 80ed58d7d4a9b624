import { type Pair, pair, pairs } from '../coins';
import { amount, candles, getDailyTicker, json, number, price, type SimulatedService } from '../service';
import { generateLatestTrades } from './trades';

const INTERVALS: Readonly<Record<string, string>> = {
  '1': '1m',
  '5': '5m',
  '15': '15m',
  '30': '30m',
  '60': '1h',
  '240': '4h',
  D: '1D',
  W: '1W',
};

function answer(list: readonly unknown[], now: number) {
  return json({ retCode: 0, retMsg: 'OK', result: { category: 'spot', list }, retExtInfo: {}, time: now });
}

function refused(retMsg: string, now: number) {
  return json({ retCode: 10001, retMsg, result: {}, retExtInfo: {}, time: now });
}

function ticker(listed: Pair, now: number) {
  const day = getDailyTicker(listed, now);
  return {
    symbol: listed.sym,
    lastPrice: price(day.c),
    prevPrice24h: price(day.o),
    price24hPcnt: day.change.toFixed(4),
    highPrice24h: price(day.h),
    lowPrice24h: price(day.l),
    turnover24h: amount(day.turnover),
    volume24h: amount(day.v),
  };
}

export const bybit: SimulatedService = ({ path, query, now }) => {
  const found = pair('bybit', query.get('symbol'));
  if (!found && (query.has('symbol') || path !== '/v5/market/tickers')) return refused('Not supported symbols', now);
  switch (path) {
    case '/v5/market/tickers':
      return answer(
        (found ? [found] : pairs('bybit')).map((listed) => ticker(listed, now)),
        now,
      );
    case '/v5/market/kline': {
      const tf = INTERVALS[query.get('interval') ?? ''];
      if (!found || !tf) return refused('Invalid period!', now);
      const limit = Math.min(1000, number(query.get('limit')) ?? 200);
      const span = { from: number(query.get('start')), to: number(query.get('end')), limit, keep: 'newest' } as const;
      return answer(
        candles(found, tf, span, now)
          .toReversed()
          .map(({ t, o, h, l, c, v }) => [
            String(t),
            price(o),
            price(h),
            price(l),
            price(c),
            amount(v),
            amount((v * (o + c)) / 2),
          ]),
        now,
      );
    }
    case '/v5/market/recent-trade':
      if (!found) return refused('Not supported symbols', now);
      return answer(
        generateLatestTrades(found, now, Math.min(60, number(query.get('limit')) ?? 60))
          .toReversed()
          .map(({ id, t, p, q, buy }) => ({
            execId: String(id),
            symbol: found.sym,
            price: price(p),
            size: amount(q),
            side: buy ? 'Buy' : 'Sell',
            time: String(t),
            isBlockTrade: false,
          })),
        now,
      );
    default:
      return undefined;
  }
};
