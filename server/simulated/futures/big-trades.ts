/** Simulates a stored history of large futures trades, most of which follow the direction of the price. */
import { DAY, HOUR } from '../../../src/foundation/time/durations';
import type { BigTrade, BigTradeSource } from '../../big-trades';
import { createEventLoopYielder } from '../../database/event-loop-yielder';
import { type FuturesMarket, COINS_WITH_FUTURES } from '../coins';
import { createSeededRandomSource, drawNormallyDistributedNumber } from '../random';
import { interpolatePriceWithinCandle, getHourlyVolatilityVersusTypical } from './volatility';

const KEEP_DAYS = 90;
const MIN_DOLLARS = 50_000;

function generateTradesOfHour({ base, path, turnover }: FuturesMarket, start: number): BigTrade[] {
  const random = createSeededRandomSource(`${base}/large/${start}`);
  const depth = Math.sqrt(turnover / 1e9);
  const count = Math.floor(
    Math.min(120, depth * 30 * (0.4 + random()) * Math.max(0.5, getHourlyVolatilityVersusTypical(path, start))),
  );
  return Array.from({ length: count }, () => Math.floor(random() * HOUR))
    .toSorted((a, b) => a - b)
    .map((moment) => {
      const { price, rising } = interpolatePriceWithinCandle(path, start + moment);
      const usd = Math.round(MIN_DOLLARS + 60_000 * depth * Math.exp(drawNormallyDistributedNumber(random) * 1.2));
      return [start + moment, rising === random() < 0.8 ? 'buy' : 'sell', price, usd, 1 + Math.floor(random() * 30)];
    });
}

const since = () => Math.floor(Date.now() / HOUR) * HOUR - KEEP_DAYS * DAY;

export const simulatedBigTrades: BigTradeSource = {
  getRecordedSince: since,
  keepDays: KEEP_DAYS,
  source: 'Binance Futures',
  minUsd: MIN_DOLLARS,
  async *readTrades(coin, from, to) {
    const future = COINS_WITH_FUTURES.find(({ base }) => base === coin);
    if (!future) return;
    const pause = createEventLoopYielder();
    for (let start = Math.max(Math.floor(from / HOUR) * HOUR, since()); start <= to; start += HOUR) {
      await pause();
      yield generateTradesOfHour(future, start).filter(([t]) => t >= from && t <= to);
    }
  },
};
