/**
 * Stores the data from which the ledger was replayed. A later replay compares them with the current data to find out
 * which results are still valid.
 */
import { listManualCategories } from '../document/categories';
import { getExchangeRateSettings } from '../document/currencies';
import { type DiaryIndex, AFTER_ALL_DAYS } from '../document/diary-index';
import { createTransfersOutOfDeletedCategories } from '../document/category-roles';
import { listStakesOfKnownAssets } from '../staking/stake-splits';
import { createRewardOperations } from '../staking/stakes';
import { areArraysShallowEqual } from '../../foundation/lists';
import type { Asset, Day, Diary, LedgerReplay, Operation, ReplayInputs } from '../types';

/**
 * Returns the operations that the app generates, such as staking rewards. Those of the earlier replay are reused while
 * their inputs are the same, because computing the rewards of years takes longer than comparing the inputs.
 */
function getGeneratedOperations(index: DiaryIndex, today: Day, earlier?: ReplayInputs): ReplayInputs['generated'] {
  const { doc, splits } = index;
  const { formerCats = [] } = doc;
  const stakes = listStakesOfKnownAssets(doc);
  const key = JSON.stringify([today, stakes, formerCats, stakes.length > 0 && splits]);
  if (earlier?.generated.said === key) return earlier.generated;
  return {
    said: key,
    ops: [...createRewardOperations(index, today), ...createTransfersOutOfDeletedCategories(formerCats)],
  };
}

const createAssetKey = ({ id, kind, ticker, cat }: Asset): string => JSON.stringify([id, kind, ticker, cat]);

/**
 * Collects everything on which a replay of the ledger depends, so that a later replay can find out what has changed.
 * `selectAndSort` returns the operations of the ledger in their order.
 */
export function createLedgerReplayInputs(
  index: DiaryIndex,
  today: Day,
  selectAndSort: (doc: Diary, generated: readonly Operation[]) => Operation[],
  earlier?: ReplayInputs,
): ReplayInputs {
  const { doc, days, fund, missingAssetIds } = index;
  // The reused part of the earlier replay has looked up these missing assets, too.
  for (const id of earlier?.missingAssetIds ?? []) missingAssetIds.add(id);
  const generated = getGeneratedOperations(index, today, earlier);
  const ops = selectAndSort(doc, generated.ops);
  return {
    ops,
    dates: ops.map(({ d }) => d),
    generated,
    days,
    assetKeys: doc.assets.map(createAssetKey),
    missingAssetIds,
    otherInputs: JSON.stringify([
      today,
      doc.baseline,
      doc.formerCats ?? [],
      fund,
      listManualCategories(doc),
      getExchangeRateSettings(doc.settings, 'RUB').manual,
      // A split changes how prices are converted between days on both sides of it.
      index.splits,
    ]),
  };
}

/**
 * Whether the inputs of the ledger's replay, apart from the operations, are the same as before. New assets don't
 * matter, unless the earlier replay needed one of them and didn't find it.
 */
function hasSameOtherInputs(before: ReplayInputs, now: ReplayInputs, { assets }: Diary): boolean {
  const { length } = before.assetKeys;
  return (
    before.otherInputs === now.otherInputs &&
    before.days === now.days &&
    areArraysShallowEqual(before.assetKeys, now.assetKeys.slice(0, length)) &&
    !assets.slice(length).some(({ id }) => before.missingAssetIds.has(id))
  );
}

/** The first day from which the ledger must be replayed: an empty text for all days, `AFTER_ALL_DAYS` for none. */
export function findFirstDayToReplay(
  { inputs, firstUnpricedDay }: LedgerReplay,
  currentInputs: ReplayInputs,
  doc: Diary,
): Day {
  if (!hasSameOtherInputs(inputs, currentInputs, doc)) return '';
  const { ops, dates } = inputs;
  let same = 0;
  while (same < ops.length && ops[same] === currentInputs.ops[same] && dates[same] === currentInputs.dates[same])
    same++;
  const days = [firstUnpricedDay, dates[same] ?? AFTER_ALL_DAYS, currentInputs.dates[same] ?? AFTER_ALL_DAYS];
  return days.reduce((first, day) => (day < first ? day : first));
}
