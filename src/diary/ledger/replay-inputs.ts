/** What a walk of the ledger was made of, and how much of it still holds for the diary as it is now. */
import { manualCats } from '../document/categories';
import { fiatCfg } from '../document/currencies';
import { type DiaryIndex, AFTER_ALL_DAYS } from '../document/diary-index';
import { createLeftoverTransfers } from '../document/category-roles';
import { listStakesWithAsset } from '../staking/stake-splits';
import { stakeOps } from '../staking/stakes';
import { areArraysShallowEqual } from '../../foundation/lists';
import type { Asset, Day, Diary, LedgerReplay, Operation, ReplayInputs } from '../types';

/** Rewards of years take longer to work out than to tell whether they are the same. */
function generatedOps(index: DiaryIndex, today: Day, earlier?: ReplayInputs): ReplayInputs['generated'] {
  const { doc, units } = index;
  const { formerCats = [] } = doc;
  const stakes = listStakesWithAsset(doc);
  const said = JSON.stringify([today, stakes, formerCats, stakes.length > 0 && units]);
  if (earlier?.generated.said === said) return earlier.generated;
  return { said, ops: [...stakeOps(index, today), ...createLeftoverTransfers(formerCats)] };
}

const roleOf = ({ id, kind, ticker, cat }: Asset): string => JSON.stringify([id, kind, ticker, cat]);

/** `inOrder` picks and sorts what the walk goes through. */
export function sourceOf(
  index: DiaryIndex,
  today: Day,
  inOrder: (doc: Diary, generated: readonly Operation[]) => Operation[],
  earlier?: ReplayInputs,
): ReplayInputs {
  const { doc, days, fund, unknown } = index;
  // What stays of the earlier walk has looked for them too.
  for (const id of earlier?.unknown ?? []) unknown.add(id);
  const generated = generatedOps(index, today, earlier);
  const ops = inOrder(doc, generated.ops);
  return {
    ops,
    dates: ops.map(({ d }) => d),
    generated,
    days,
    assets: doc.assets.map(roleOf),
    unknown,
    ground: JSON.stringify([
      today,
      doc.baseline,
      doc.formerCats ?? [],
      fund,
      manualCats(doc),
      fiatCfg(doc.settings, 'RUB').manual,
      // Prices of days on both sides of a split count anew with it.
      index.units,
    ]),
  };
}

/** All but the operations. An asset may have joined the others, unless something would have asked for it before. */
function isSameGround(before: ReplayInputs, now: ReplayInputs, { assets }: Diary): boolean {
  const { length } = before.assets;
  return (
    before.ground === now.ground &&
    before.days === now.days &&
    areArraysShallowEqual(before.assets, now.assets.slice(0, length)) &&
    !assets.slice(length).some(({ id }) => before.unknown.has(id))
  );
}

/** The first day from which a walk has to be made anew: empty for all of it, later than any day for nothing. */
export function findFirstChangedDay(
  { source, firstUnpricedDay: unpriced }: LedgerReplay,
  now: ReplayInputs,
  doc: Diary,
): Day {
  if (!isSameGround(source, now, doc)) return '';
  const { ops, dates } = source;
  let same = 0;
  while (same < ops.length && ops[same] === now.ops[same] && dates[same] === now.dates[same]) same++;
  const days = [unpriced, dates[same] ?? AFTER_ALL_DAYS, now.dates[same] ?? AFTER_ALL_DAYS];
  return days.reduce((first, day) => (day < first ? day : first));
}
