/**
 * Simulates liquidations, which depend only on the time. The present has many small ones, so that the stream never
 * stops. The past has fewer and larger ones with the same total, so that three months are generated in a second.
 */
import { setImmediate } from 'node:timers/promises';
import { DAY, HOUR, MINUTE } from '../../../src/foundation/time/durations';
import type { ReportedLiquidation } from '../../liquidations/liquidation';
import { startOfPeriod } from '../../liquidations/record/periods';
import { KEEP_DAYS } from '../../liquidations/record/liquidation-store';
import { FUTURES, getPricePath } from '../coins';
import { type RandomSource, createRandom, normal } from '../random';
import { estimatePriceAt, getHourlyVolatility } from './volatility';

const EXCHANGES = ['binance', 'binance', 'binance', 'bybit', 'bybit', 'okx', 'okx', 'bitget', 'htx', 'gate'];
const DOLLARS_AN_HOUR = 7e6;
const MADE_AT_ONCE = 500;

interface Grain {
  /** The length of the periods for which liquidations are generated together. */
  slot: number;
  perHour: number;
  /** How much the sizes differ. */
  spread: number;
  /** The length of the candles from which prices are estimated. */
  bar: number;
}

const LIVE: Grain = { slot: MINUTE, perHour: 1200, spread: 1.9, bar: MINUTE };
const LATELY: Grain = { slot: HOUR, perHour: 60, spread: 1.4, bar: MINUTE };
const LONG_AGO: Grain = { slot: HOUR, perHour: 7, spread: 0.9, bar: HOUR };

export const LIQUIDATION_COINS = FUTURES.toSorted((a, b) => b.turnover - a.turnover).slice(0, 20);
const TURNOVER = LIQUIDATION_COINS.reduce((sum, { turnover }) => sum + turnover, 0);

function coinBy(random: RandomSource) {
  let left = random() * TURNOVER;
  return LIQUIDATION_COINS.find(({ turnover }) => (left -= turnover) < 0);
}

function drawn(start: number, { slot: interval, perHour, spread, bar: candleLength }: Grain): ReportedLiquidation[] {
  const random = createRandom(`liquidations/${interval}/${start}`);
  const volatility = Math.min(3, 0.3 + getHourlyVolatility(getPricePath('BTC'), startOfPeriod(start, HOUR)));
  const count = Math.round(((perHour * interval) / HOUR) * volatility * (0.5 + random()));
  return Array.from({ length: count }, () => start + Math.floor(random() * interval))
    .toSorted((a, b) => a - b)
    .flatMap((at): ReportedLiquidation[] => {
      const coin = coinBy(random);
      const ex = EXCHANGES[Math.floor(random() * EXCHANGES.length)];
      if (!coin || !ex) return [];
      const { price, rising } = estimatePriceAt(coin.path, at, candleLength);
      const usd =
        10 + Math.round((DOLLARS_AN_HOUR / perHour) * volatility * Math.exp(spread * (normal(random) - spread / 2)));
      // Long positions are liquidated while the price falls, and short ones while it rises.
      const side = rising === random() < 0.8 ? 'short' : 'long';
      return [{ at, sym: coin.base, ex, side, usd, price: Number(price.toPrecision(6)), pair: `${coin.base}USDT` }];
    });
}

/** The liquidations after `after` and up to `to`, oldest first. */
export function generateLiquidations(after: number, to: number, detailLevel = LIVE): ReportedLiquidation[] {
  const found: ReportedLiquidation[] = [];
  for (let start = startOfPeriod(after, detailLevel.slot); start <= to; start += detailLevel.slot)
    found.push(...drawn(start, detailLevel));
  return found.filter(({ at }) => at > after && at <= to);
}

export async function* generateMissedLiquidations(since = 0): AsyncGenerator<ReportedLiquidation[]> {
  const now = Date.now();
  let batch: ReportedLiquidation[] = [];
  for (let from = Math.max(since, startOfPeriod(now - KEEP_DAYS * DAY, HOUR)); from < now;) {
    const to = Math.min(now, startOfPeriod(from, HOUR) + HOUR);
    batch.push(...generateLiquidations(from, to, now - to < HOUR ? LIVE : now - to < 2 * DAY ? LATELY : LONG_AGO));
    from = to;
    if (batch.length < MADE_AT_ONCE && from < now) continue;
    yield batch;
    batch = [];
    await setImmediate();
  }
}
