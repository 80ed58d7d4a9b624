import { ASSET_FIELDS, UNIT_FIELDS } from '../../diary/document/operation-fields';
import type { Diary } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { type HoldingsChange, calculateAllocation, type ChangeContext } from './change';
import { getHoldingsOfAsset } from './moves';
import { endStakes, writeOff } from './write-off';

/** Whether anything in the diary refers to the asset, so that its record has to stay. */
export function hasHistory(doc: Diary, id: string): boolean {
  const lists = (record: object | undefined): boolean => record != null && Object.hasOwn(record, id);
  return (
    doc.ops.some(
      (op) => ASSET_FIELDS.some((field) => op[field] === id) || UNIT_FIELDS.some((field) => lists(op[field])),
    ) ||
    doc.days.some((day) => lists(day.assets)) ||
    doc.stakes.some((stake) => stake.asset === id) ||
    lists(doc.baseline?.q) ||
    // These operations are settled in the cash fund's USDT without naming it.
    (id === 'USDT' && doc.ops.some(({ type }) => type === 'compose' || type === 'valuation' || type === 'realloc'))
  );
}

/**
 * Prepares the deletion of an asset. Its units are withdrawn from the portfolio. An asset with a history is archived
 * instead of deleted.
 */
export function prepareAssetDeletion(standing: ChangeContext, id: string): HoldingsChange {
  const stakes = endStakes(standing, id, 0);
  const ops = writeOff(
    standing,
    getHoldingsOfAsset(calculateAllocation(standing, stakes), id),
    T('Удалено вместе с активом'),
  );
  return {
    ops,
    stakes,
    records(doc) {
      if (!hasHistory(doc, id)) doc.assets = doc.assets.filter((asset) => asset.id !== id);
      for (const asset of doc.assets) if (asset.id === id) asset.archived = true;
    },
  };
}
