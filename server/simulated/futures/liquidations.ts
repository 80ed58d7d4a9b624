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

function coinBy(luck: RandomSource) {
  let left = luck() * TURNOVER;
  return LIQUIDATION_COINS.find(({ turnover }) => (left -= turnover) < 0);
}

function drawn(start: number, { slot, perHour, spread, bar }: Grain): ReportedLiquidation[] {
  const luck = createRandom(`liquidations/${slot}/${start}`);
  const wild = Math.min(3, 0.3 + getHourlyVolatility(getPricePath('BTC'), startOfPeriod(start, HOUR)));
  const count = Math.round(((perHour * slot) / HOUR) * wild * (0.5 + luck()));
  return Array.from({ length: count }, () => start + Math.floor(luck() * slot))
    .toSorted((a, b) => a - b)
    .flatMap((at): ReportedLiquidation[] => {
      const coin = coinBy(luck);
      const ex = EXCHANGES[Math.floor(luck() * EXCHANGES.length)];
      if (!coin || !ex) return [];
      const { price, rising } = estimatePriceAt(coin.path, at, bar);
      const usd = 10 + Math.round((DOLLARS_AN_HOUR / perHour) * wild * Math.exp(spread * (normal(luck) - spread / 2)));
      // Long positions are liquidated while the price falls, and short ones while it rises.
      const side = rising === luck() < 0.8 ? 'short' : 'long';
      return [{ at, sym: coin.base, ex, side, usd, price: Number(price.toPrecision(6)), pair: `${coin.base}USDT` }];
    });
}

/** The liquidations after `after` and up to `to`, oldest first. */
export function generateLiquidations(after: number, to: number, grain = LIVE): ReportedLiquidation[] {
  const found: ReportedLiquidation[] = [];
  for (let start = startOfPeriod(after, grain.slot); start <= to; start += grain.slot)
    found.push(...drawn(start, grain));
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
