/**
 * Converts a diary of the app's first version. That version stored some categories as assets with ids like "M:name",
 * and subtracted them from the balances of stablecoins. The full balances are restored, and the imported days are
 * imported again.
 */
import { updateDayRecords } from '../../diary/document/update-day-records';
import { engine } from '../../diary/engine';
import type { ImportResult } from '../../diary/opening/import';
import type { StoredPrices, DayRecord, Diary } from '../../diary/types';

const STABLECOINS = ['USDT', 'USDC'];

const isCategoryAsset = (id: string): boolean => id.startsWith('M:');

function restoreBalances(day: DayRecord): DayRecord {
  const { assets } = day;
  if (!assets) return day;
  const getValue = (ids: readonly string[]): number =>
    ids.reduce((sum, id) => sum + (assets[id]?.q ?? 0) * (assets[id]?.p || 1), 0);
  const categoryValue = getValue(Object.keys(assets).filter(isCategoryAsset));
  const stablecoinValue = getValue(STABLECOINS);
  const balanceFactor =
    categoryValue > 0 && stablecoinValue > 0 ? (stablecoinValue + categoryValue) / stablecoinValue : 1;
  const held: StoredPrices = Object.create(null);
  for (const [id, one] of Object.entries(assets)) {
    if (!isCategoryAsset(id)) held[id] = one.q && STABLECOINS.includes(id) ? { ...one, q: one.q * balanceFactor } : one;
  }
  return { ...day, assets: held };
}

export function migrateOpenDiaryFromFirstVersion(diary: Diary): void {
  updateDayRecords(diary.days, restoreBalances);
  const result: ImportResult = {
    days: diary.days.filter(({ src }) => src === 'excel'),
    assets: diary.assets.filter(({ id }) => !isCategoryAsset(id)),
    plan: null,
    subPlans: null,
    notes: [],
    report: [],
  };
  const before = diary.importInfo;
  engine.applyImport(result);
  if (before) diary.importInfo = before;
}
