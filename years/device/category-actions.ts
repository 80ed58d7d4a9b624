/**
 * Changes and deletes categories with the functions of the app's forms. These functions close a sheet after saving, so
 * they get a stub of one.
 */
import { engine } from '../../src/diary/engine';
import { prepareCompositionChange } from '../../src/forms/holdings/category-composition';
import { prepareCategoryDeletion, type DeletionMode } from '../../src/forms/holdings/category-deletion';
import { getCurrentChangeContext, saveHoldingsChange } from '../../src/forms/holdings/save-change';
import type { Operation } from '../../src/diary/types';
import type { Sheet } from '../../src/foundation/ui/sheets/sheets';

const sheet = { close() {} } as Sheet;

/**
 * Sets how many units of an asset a category holds. Returns the stored operation, or undefined if the number is
 * unchanged. Throws an error if there isn't enough money for the units.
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
 * Deletes a category as the app's form does. With the mode "move" its holdings go to the category `heir`, with "drop"
 * they leave the portfolio. Returns the stored operations, or null if one of the categories doesn't exist.
 */
export function deleteCategory(name: string, heir: string, mode: DeletionMode): readonly Operation[] | null {
  if (!engine.category(name) || !engine.category(heir)) return null;
  const change = prepareCategoryDeletion(getCurrentChangeContext(), name, heir, mode);
  saveHoldingsChange(change, sheet, '');
  return engine.get()?.ops.slice(-change.ops.length || Infinity) ?? [];
}
