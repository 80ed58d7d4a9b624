/**
 * The first version kept some categories as assets, "M:" and the name, and the stablecoins' balances
 * net of them. The raw balances are put back, and the diary's own report days are taken in again.
 */
import { engine } from '../../diary/engine';
import type { ImportResult } from '../../diary/opening/import';
import type { DayRecord, Diary } from '../../diary/types';
import { store } from '../../foundation/store';

const STABLES = ['USDT', 'USDC'];

function putBack(assets: NonNullable<DayRecord['assets']>): void {
  const worth = (ids: readonly string[]): number =>
    ids.reduce((sum, id) => sum + (assets[id]?.q ?? 0) * (assets[id]?.p || 1), 0);
  const pseudo = Object.keys(assets).filter((id) => id.startsWith('M:'));
  const booked = worth(pseudo);
  const stable = worth(STABLES);
  for (const id of pseudo) delete assets[id];
  if (!(booked > 0 && stable > 0)) return;
  for (const id of STABLES) {
    const held = assets[id];
    if (held?.q) held.q *= (stable + booked) / stable;
  }
}

export function migrateOldest(doc: Diary): void {
  store.knowDays();
  for (const { assets } of doc.days) if (assets) putBack(assets);
  const result: ImportResult = {
    days: doc.days.filter(({ src }) => src === 'excel'),
    assets: doc.assets.filter(({ id }) => !id.startsWith('M:')),
    plan: null,
    subPlans: null,
    notes: [],
    report: [],
  };
  const before = doc.importInfo;
  engine.applyImport(result);
  if (before) doc.importInfo = before;
}
