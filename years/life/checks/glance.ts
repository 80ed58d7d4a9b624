/**
 * Checks "Изменение за день" in the first seconds after the start: it is the change since midnight, or it isn't shown
 * yet.
 */
import type { Device } from '../../device/device';
import type { TrueDay } from '../../truth/ledger';
import { moneyIn } from '../reported-days';
import { isWithinSession } from '../unknown';
import type { Difference } from './findings';

/** The allowed difference as a share of the portfolio's value. */
const NEAR = 0.005;
/**
 * The same with a share whose midnight price no source has. The app then uses the last price it received, or a price
 * between the session's open and now.
 */
const RECKONED = 0.02;

type Range = readonly [least: number, most: number];

/** The lowest and the highest value of a day in a currency, since several prices and rates may be right. */
function worthIn(currency: string, { units, prices, rates }: TrueDay): Range {
  const worth = (pick: (...all: number[]) => number): number =>
    Object.entries(units).reduce((sum, [asset, held]) => sum + held * pick(...(prices[asset] ?? [0])), 0);
  return [worth(Math.min) * Math.min(...rates(currency)), worth(Math.max) * Math.max(...rates(currency))];
}

export function glance(app: Device['app'], days: readonly TrueDay[], currency: string, near = NEAR): Difference | null {
  const [before, now] = days.slice(-2);
  const told = app.overview(currency)?.day ?? null;
  if (told === null || !before || !now) return null;
  const [least, most] = worthIn(currency, now);
  const [leastBefore, mostBefore] = worthIn(currency, before);
  const money = moneyIn(currency, now, now.rates(currency)[0] ?? 1);
  const isReckoned = Object.keys(before.units).some(
    (asset) => before.units[asset] && isWithinSession(asset, before.day),
  );
  const part = isReckoned ? Math.max(near, RECKONED) : near;
  const off = Math.max(least - mostBefore - money - told, told - (most - leastBefore - money));
  if (off <= part * Math.max(most, mostBefore, Math.abs(money)) + 0.01) return null;
  return { day: now.day, figure: `change at first glance in ${currency}`, app: told, truth: most - mostBefore - money };
}
