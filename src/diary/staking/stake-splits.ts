/**
 * Adjusts the quantities of stakes for share splits. A quantity is stored in the share units of the day from which it
 * applies. Lists, plans and forms show it in current units.
 */
import type { DiaryIndex } from '../document/diary-index';
import type { EnteredSplits } from '../document/share-splits';
import type { Day, Diary, Stake } from '../types';

/** A diary's index, or the parts of it that the staking functions need. */
export type StakingContext = Pick<DiaryIndex, 'doc' | 'splits'>;

function convertStakeUnits(stake: Stake, unitsOn: (day: Day) => number): Stake {
  const { qty, start, vers } = stake;
  const counted = { ...stake, qty: qty * unitsOn(vers?.at(-1)?.d ?? start) };
  if (vers) counted.vers = vers.map((one) => ({ ...one, qty: one.qty && one.qty * unitsOn(one.d) }));
  return counted;
}

/**
 * The day in whose units the first deposit is stored. This is the stake's first day, with one exception: if a deposit
 * was corrected after a split, earlier versions of the app stored it in the units of the day of the correction. Such a
 * correction is recognized because it changed the deposit by about the ratio of the split.
 */
function findDayOfFirstDepositUnits(stake: Stake, splits: EnteredSplits): Day {
  const { start, qty, vers, log = [] } = stake;
  const corrections = log.flatMap(({ d, ch, fix }) =>
    ch.flatMap(([key, from, to]) =>
      key === 'qty' && (fix || !vers) ? [{ d, from: Number(from), to: Number(to) }] : [],
    ),
  );
  const isInLaterUnits = ({ d, from, to }: (typeof corrections)[number]): boolean => {
    const split = Math.log(splits.getStakeRatioSince(stake, start) / splits.getStakeRatioSince(stake, d));
    const grown = Math.log(to / from);
    return Math.abs(grown - split) < Math.abs(grown) / 2;
  };
  const last = corrections.at(-1);
  const isAsTyped = last?.to === (vers?.[0]?.qty ?? qty);
  return last && isAsTyped && corrections.some(isInLaterUnits) ? last.d : start;
}

/**
 * Converts the deposits of a stored stake to the units after all share splits. Each deposit is stored in the units of
 * the day from which it applies, except for some corrected first deposits (`findDayOfFirstDepositUnits`).
 */
export function convertStakeToCurrentUnits(stake: Stake, splits: EnteredSplits): Stake {
  if (!splits.hasSplit(stake.asset)) return stake;
  const first = findDayOfFirstDepositUnits(stake, splits);
  return convertStakeUnits(stake, (day) => splits.getStakeRatioSince(stake, day === stake.start ? first : day));
}

/**
 * Converts a stake from current units to the stored form, in which each deposit is in the units of the day from which
 * it applies.
 */
export function convertStakeToStoredUnits(stake: Stake, splits: EnteredSplits): Stake {
  return splits.hasSplit(stake.asset)
    ? convertStakeUnits(stake, (day) => 1 / splits.getStakeRatioSince(stake, day))
    : stake;
}

/** The stakes whose asset is in the diary. The others earn nothing and don't appear in the journal. */
export function listStakesOfKnownAssets(doc: Diary): Stake[] {
  const known = new Set(doc.assets.map((asset) => asset.id));
  return doc.stakes.filter((one) => known.has(one.asset));
}
