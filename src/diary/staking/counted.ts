/**
 * A deposit is stored in the units of the day from which it holds, as every quantity is. Its share may have been split since: whoever
 * looks at a stake, plans it or changes it does so in the units of now.
 */
import type { DocIndex } from '../document/doc-index';
import type { Units } from '../document/units';
import type { Day, Diary, Stake } from '../types';

/** A diary's index, or the little of it that stakes need. */
export type Journal = Pick<DocIndex, 'doc' | 'units'>;

function inUnits(stake: Stake, unitsOn: (day: Day) => number): Stake {
  const { qty, start, vers } = stake;
  const counted = { ...stake, qty: qty * unitsOn(vers?.at(-1)?.d ?? start) };
  if (vers) counted.vers = vers.map((one) => ({ ...one, qty: one.qty && one.qty * unitsOn(one.d) }));
  return counted;
}

export function asCountedNow(stake: Stake, units: Units): Stake {
  return units.isSplit(stake.asset) ? inUnits(stake, (day) => units.inStakeSince(stake, day)) : stake;
}

export function asStored(stake: Stake, units: Units): Stake {
  return units.isSplit(stake.asset) ? inUnits(stake, (day) => 1 / units.inStakeSince(stake, day)) : stake;
}

/** Those whose asset is in the diary: the others earn nothing and leave no records. */
export function liveStakes(doc: Diary): Stake[] {
  const known = new Set(doc.assets.map((asset) => asset.id));
  return doc.stakes.filter((one) => known.has(one.asset));
}
