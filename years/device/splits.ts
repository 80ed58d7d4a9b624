/** The note over the assets that a share was split, and what its button does. */
import { app } from '../../src/app/app';
import { engine } from '../../src/diary/engine';
import { findFirstMissedSplit, createSplitCorrection } from '../../src/forms/split';

/** Answers whether there was such a note. */
export function putSplitRight(id: string): boolean {
  const asset = engine.asset(id);
  const missed = asset && findFirstMissedSplit(asset);
  if (!missed) return false;
  engine.addOp(createSplitCorrection(missed));
  void app.afterDataChange();
  return true;
}
