/** Does what a category's editor does. Its functions need a sheet to close. */
import { engine } from '../../src/diary/engine';
import { prepareCompositionChange } from '../../src/forms/holdings/category-composition';
import { prepareCategoryDeletion, type DeletionMode } from '../../src/forms/holdings/category-deletion';
import { getCurrentChangeContext, saveHoldingsChange } from '../../src/forms/holdings/save-change';
import type { Operation } from '../../src/diary/types';
import type { Sheet } from '../../src/foundation/ui/sheets/sheets';

const sheet = { close() {} } as Sheet;

/**
 * Sets how many units of an asset a category holds. Returns the stored operation, or nothing if the number is
 * unchanged.
 */
export function setCategoryUnits(name: string, asset: string, units: number): Operation | undefined {
  const change = prepareCompositionChange(
    getCurrentChangeContext(),
    engine.ensureCategory(name),
    new Map([[asset, units]]),
  );
  if ('short' in change) throw new Error(`${name} has no money for ${units} ${asset}`);
  saveHoldingsChange(change, sheet, '');
  return change.ops.length > 0 ? engine.get()?.ops.at(-1) : undefined;
}

/**
 * Deletes a category as its form does: the holdings go to `heir` or leave the portfolio. Returns the stored operations.
 */
export function deleteCategory(name: string, heir: string, mode: DeletionMode): readonly Operation[] | null {
  if (!engine.category(name) || !engine.category(heir)) return null;
  const change = prepareCategoryDeletion(getCurrentChangeContext(), name, heir, mode);
  saveHoldingsChange(change, sheet, '');
  return engine.get()?.ops.slice(-change.ops.length || Infinity) ?? [];
}
