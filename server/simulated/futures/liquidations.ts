/**
 * Generates simulated liquidations. The same period and level of detail always give the same ones. Current liquidations
 * are many and small, so that the stream never stops. Past ones are fewer and larger, so that three months can be
 * generated within a second.
 */
import { setImmediate } from 'node:timers/promises';
import { DAY, HOUR, MINUTE } from '../../../src/foundation/time/durations';
import type { ReportedLiquidation } from '../../liquidations/liquidation';
import { getPeriodStart } from '../../liquidations/record/periods';
import { KEEP_DAYS } from '../../liquidations/record/liquidation-store';
import { COINS_WITH_FUTURES, getCoinPriceSeries } from '../coins';
import { type RandomSource, createSeededRandomSource, drawNormallyDistributedNumber } from '../random';
import { interpolatePriceWithinCandle, getHourlyVolatilityVersusTypical } from './volatility';

const EXCHANGES = ['binance', 'binance', 'binance', 'bybit', 'bybit', 'okx', 'okx', 'bitget', 'htx', 'gate'];
const DOLLARS_PER_HOUR = 7e6;
const BATCH_SIZE = 500;

interface DetailLevel {
  /** The length of the periods for which liquidations are generated together, in milliseconds. */
  interval: number;
  perHour: number;
  /** How widely the sizes of the liquidations vary: the standard deviation of their logarithms. */
  spread: number;
  /** The length of the candles from which prices are estimated, in milliseconds. */
  candleLength: number;
}

const LIVE: DetailLevel = { interval: MINUTE, perHour: 1200, spread: 1.9, candleLength: MINUTE };
const RECENT: DetailLevel = { interval: HOUR, perHour: 60, spread: 1.4, candleLength: MINUTE };
const OLD: DetailLevel = { interval: HOUR, perHour: 7, spread: 0.9, candleLength: HOUR };

export const LIQUIDATION_COINS = COINS_WITH_FUTURES.toSorted((a, b) => b.turnover - a.turnover).slice(0, 20);
const TOTAL_TURNOVER = LIQUIDATION_COINS.reduce((sum, { turnover }) => sum + turnover, 0);

function pickCoin(random: RandomSource) {
  let left = random() * TOTAL_TURNOVER;
  return LIQUIDATION_COINS.find(({ turnover }) => (left -= turnover) < 0);
}

function generateInterval(
  start: number,
  { interval, perHour, spread, candleLength }: DetailLevel,
): ReportedLiquidation[] {
  const random = createSeededRandomSource(`liquidations/${interval}/${start}`);
  const volatility = Math.min(
    3,
    0.3 + getHourlyVolatilityVersusTypical(getCoinPriceSeries('BTC'), getPeriodStart(start, HOUR)),
  );
  const count = Math.round(((perHour * interval) / HOUR) * volatility * (0.5 + random()));
  return Array.from({ length: count }, () => start + Math.floor(random() * interval))
    .toSorted((a, b) => a - b)
    .flatMap((at): ReportedLiquidation[] => {
      const coin = pickCoin(random);
      const ex = EXCHANGES[Math.floor(random() * EXCHANGES.length)];
      if (!coin || !ex) return [];
      const { price, rising } = interpolatePriceWithinCandle(coin.path, at, candleLength);
      const usd =
        10 +
        Math.round(
          (DOLLARS_PER_HOUR / perHour) *
            volatility *
            Math.exp(spread * (drawNormallyDistributedNumber(random) - spread / 2)),
        );
      // While the price falls, most liquidated positions are long. While it rises, most are short.
      const side = rising === random() < 0.8 ? 'short' : 'long';
      return [{ at, sym: coin.base, ex, side, usd, price: Number(price.toPrecision(6)), pair: `${coin.base}USDT` }];
    });
}

/** The liquidations after `after` and up to `to`, oldest first. */
export function generateLiquidations(after: number, to: number, detailLevel = LIVE): ReportedLiquidation[] {
  const found: ReportedLiquidation[] = [];
  for (let start = getPeriodStart(after, detailLevel.interval); start <= to; start += detailLevel.interval)
    found.push(...generateInterval(start, detailLevel));
  return found.filter(({ at }) => at > after && at <= to);
}

export async function* generatePastLiquidationBatches(since = 0): AsyncGenerator<ReportedLiquidation[]> {
  const now = Date.now();
  let batch: ReportedLiquidation[] = [];
  for (let from = Math.max(since, getPeriodStart(now - KEEP_DAYS * DAY, HOUR)); from < now;) {
    const to = Math.min(now, getPeriodStart(from, HOUR) + HOUR);
    batch.push(...generateLiquidations(from, to, now - to < HOUR ? LIVE : now - to < 2 * DAY ? RECENT : OLD));
    from = to;
    if (batch.length < BATCH_SIZE && from < now) continue;
    yield batch;
    batch = [];
    await setImmediate();
  }
}
