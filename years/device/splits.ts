/** Does what the button does in the notice that the diary lacks a share split. */
import { app } from '../../src/app/app';
import { engine } from '../../src/diary/engine';
import { findFirstMissedSplit, createSplitCorrection } from '../../src/forms/missed-splits';

/**
 * Adds the correction for the first split of a share that the diary lacks. Returns false if the app has found no such
 * split.
 */
export function applyMissedSplit(id: string): boolean {
  const asset = engine.asset(id);
  const missed = asset && findFirstMissedSplit(asset);
  if (!missed) return false;
  engine.addOp(createSplitCorrection(missed));
  void app.afterDataChange();
  return true;
}
