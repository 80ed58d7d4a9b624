/** The notice above the assets that a share was split, and its button. */
import { app } from '../../src/app/app';
import { engine } from '../../src/diary/engine';
import { findFirstMissedSplit, createSplitCorrection } from '../../src/forms/missed-splits';

/** Adds the correction for a missed split. Returns whether the app has noticed such a split. */
export function applyMissedSplit(id: string): boolean {
  const asset = engine.asset(id);
  const missed = asset && findFirstMissedSplit(asset);
  if (!missed) return false;
  engine.addOp(createSplitCorrection(missed));
  void app.afterDataChange();
  return true;
}
