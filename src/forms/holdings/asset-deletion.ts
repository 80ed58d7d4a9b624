import { ASSET_FIELDS, UNIT_FIELDS } from '../../diary/document/operation-fields';
import type { Diary } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { type HoldingsChange, calculateCurrentHoldingsByCategory, type ChangeContext } from './holdings-change';
import { getCategoryHoldingsOfAsset } from './moves';
import { listStakesEndedByMissingUnits, createWriteOffWithdrawals } from './write-off';

/**
 * Whether the diary's history contains the asset, for example in an operation or a stake, so that the asset's record
 * has to stay.
 */
export function hasAssetHistory(doc: Diary, assetId: string): boolean {
  const hasAssetKey = (record: object | undefined): boolean => record != null && Object.hasOwn(record, assetId);
  return (
    doc.ops.some(
      (op) =>
        ASSET_FIELDS.some((field) => op[field] === assetId) || UNIT_FIELDS.some((field) => hasAssetKey(op[field])),
    ) ||
    doc.days.some((day) => hasAssetKey(day.assets)) ||
    doc.stakes.some((stake) => stake.asset === assetId) ||
    hasAssetKey(doc.baseline?.q) ||
    // These operations may change the quantity of USDT even if none of their fields contains "USDT".
    (assetId === 'USDT' && doc.ops.some(({ type }) => type === 'compose' || type === 'valuation' || type === 'realloc'))
  );
}

/**
 * Prepares the deletion of an asset. Its units are withdrawn from the portfolio. An asset with a history is archived
 * instead of deleted.
 */
export function prepareAssetDeletionOrArchiving(context: ChangeContext, assetId: string): HoldingsChange {
  const stakes = listStakesEndedByMissingUnits(context, assetId, 0);
  const ops = createWriteOffWithdrawals(
    context,
    getCategoryHoldingsOfAsset(calculateCurrentHoldingsByCategory(context, stakes), assetId),
    T('Удалено вместе с активом'),
  );
  return {
    ops,
    stakes,
    records(doc) {
      if (!hasAssetHistory(doc, assetId)) doc.assets = doc.assets.filter((asset) => asset.id !== assetId);
      for (const asset of doc.assets) if (asset.id === assetId) asset.archived = true;
    },
  };
}
