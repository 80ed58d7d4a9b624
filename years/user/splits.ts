/**
 * Share splits. The app shows a notice about a split, and the user accepts the correction that multiplies the units
 * held.
 */
import type { Device } from '../device/device';
import { dayAfter, endOf } from '../reference/days';
import type { ReferenceLedger } from '../reference/reference-ledger';
import { SHARE_SPLITS } from '../world/listed-assets';
import type { Portfolio } from './user-portfolios';

const DAY_MS = 86_400_000;

const getSplitDay = (at: number): string => new Date(at).toISOString().slice(0, 10);
const getEntryId = (asset: string): string => `split of ${asset}`;

/** Returns whether a share was split by `day`, but the split hasn't been entered in the diary yet. */
export function isSplitMissing({ entries }: ReferenceLedger, share: string, day: string): boolean {
  return SHARE_SPLITS.some(
    ({ asset, at }) => asset === share && getSplitDay(at) <= day && !entries.has(getEntryId(asset)),
  );
}

/** Whether the share was held on the day before its split. */
function wasHeldBeforeSplit({ truth, cats }: Portfolio, { asset, at }: (typeof SHARE_SPLITS)[number]): boolean {
  const day = dayAfter(getSplitDay(at), -1);
  return [undefined, ...cats].some((cat) => truth.getUnits(asset, day, cat) > 1e-6);
}

/**
 * Returns whether the split of a held share hasn't been entered yet. Until it is, the app shows a wrong value, because
 * it multiplies the old units by the new price.
 */
export function hasMissingSplit(portfolio: Portfolio, now: number): boolean {
  const isEntered = (asset: string): boolean => portfolio.truth.entries.has(getEntryId(asset));
  return SHARE_SPLITS.some(
    (split) => split.at <= now && !isEntered(split.asset) && wasHeldBeforeSplit(portfolio, split),
  );
}

/**
 * Accepts all splits about which the app shows a notice. Returns their number, and the shares whose split the app still
 * hasn't noticed a day later.
 */
export function applySplits({ app, clock }: Device, portfolio: Portfolio): { putIn: number; missed: string[] } {
  const { truth } = portfolio;
  const missed: string[] = [];
  let putIn = 0;
  for (const split of SHARE_SPLITS.filter(({ at }) => at < clock.now)) {
    const { asset, at, ratio } = split;
    const day = getSplitDay(at);
    const name = getEntryId(asset);
    if (!wasHeldBeforeSplit(portfolio, split) || !app.QZ.engine?.asset(asset)) continue;
    if (app.applyMissedSplit(asset)) {
      // The split is recorded at the end of the previous day, because everything entered for the day itself is already
      // in the new units.
      truth.entries.set(name, { day, at: endOf(dayAfter(day, -1)), moves: [], money: 0, split: { asset, ratio } });
      putIn++;
    } else if (!truth.entries.has(name) && clock.now > at + DAY_MS) missed.push(asset);
  }
  return { putIn, missed };
}
