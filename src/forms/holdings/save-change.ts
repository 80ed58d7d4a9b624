/** Writes a change of holdings, such as the deletion of an asset, into the open diary. */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import { QZ } from '../../foundation/qz';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { getLastKnownPriceOrZero } from '../draft/market-price';
import { applyHoldingsChangeToDiary, type HoldingsChange, type ChangeContext } from './holdings-change';

export function getCurrentChangeContext(): ChangeContext {
  return { doc: requireOpenDiary(), now: Date.now(), price: getLastKnownPriceOrZero };
}

/**
 * Writes the change, computes the diary again and closes the sheet. The toast `successMessage` is shown once the diary
 * is stored.
 */
export function saveHoldingsChange(change: HoldingsChange, sheet: Sheet, successMessage: string): void {
  applyHoldingsChangeToDiary(requireOpenDiary(), change);
  if (change.records) QZ.api?.recat();
  engine.replay();
  sheet.close();
  void app.afterDataChange(successMessage);
}
