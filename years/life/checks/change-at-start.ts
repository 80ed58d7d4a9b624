/**
 * Checks "Изменение за день" right after the app has started or a new day has begun. The figure must be the change
 * since midnight, or not be shown yet.
 */
import type { Device } from '../../device/device';
import type { ReferenceDay } from '../../reference/reference-ledger';
import { getInflowIn } from '../reported-days';
import { isMidnightWithinSession } from '../unknown-figures';
import type { Difference } from './findings';

/** The allowed difference as a share of the portfolio's value. */
const TOLERANCE = 0.005;
/**
 * The allowed difference if the portfolio has a share whose midnight price no source has. The app then estimates this
 * price from the last price it received or from the prices since the session's open.
 */
const ESTIMATE_TOLERANCE = 0.02;

type Range = readonly [least: number, most: number];

/**
 * Returns the lowest and the highest value that the portfolio may have on a day, in a currency. There is a range
 * because several prices and exchange rates may be right.
 */
function getValueRange(currency: string, { units, prices, rates }: ReferenceDay): Range {
  const worth = (pick: (...all: number[]) => number): number =>
    Object.entries(units).reduce((sum, [asset, held]) => sum + held * pick(...(prices[asset] ?? [0])), 0);
  return [worth(Math.min) * Math.min(...rates(currency)), worth(Math.max) * Math.max(...rates(currency))];
}

export function checkChangeAtStart(
  app: Device['app'],
  days: readonly ReferenceDay[],
  currency: string,
  near = TOLERANCE,
): Difference | null {
  const [before, now] = days.slice(-2);
  const told = app.getOverview(currency)?.day ?? null;
  if (told === null || !before || !now) return null;
  const [least, most] = getValueRange(currency, now);
  const [leastBefore, mostBefore] = getValueRange(currency, before);
  const money = getInflowIn(currency, now, now.rates(currency)[0] ?? 1);
  const isReckoned = Object.keys(before.units).some(
    (asset) => before.units[asset] && isMidnightWithinSession(asset, before.day),
  );
  const part = isReckoned ? Math.max(near, ESTIMATE_TOLERANCE) : near;
  const off = Math.max(least - mostBefore - money - told, told - (most - leastBefore - money));
  if (off <= part * Math.max(most, mostBefore, Math.abs(money)) + 0.01) return null;
  return { day: now.day, figure: `change at first glance in ${currency}`, app: told, truth: most - mostBefore - money };
}
