import { app } from '../../app/app';
import { ASSET_FIELDS, CATEGORY_FIELDS } from '../../diary/document/operation-fields';
import { engine } from '../../diary/engine';
import type { NewOperation, Operation } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { getOrCreateAssetId } from '../draft/built-in-stablecoins';
import { addOperationAndDetectedSplits } from '../missed-splits';
import { openTradeCard } from '../trade-card/trade-card-sheet';
import { mergeConcurrentChanges } from './concurrent-changes';
import { toast } from '../../foundation/ui/toasts';

/**
 * Adds or replaces an operation in the open diary, and creates new stablecoins and categories that it refers to. The
 * caller must save the diary afterwards. `openedOperation` is the operation as it was when the form opened; with it,
 * changes that another tab has stored since then are kept.
 */
export function storeOperation(
  operation: NewOperation,
  newCategories: readonly string[],
  openedOperation?: Operation,
): Operation {
  for (const field of ASSET_FIELDS) if (operation[field]) operation[field] = getOrCreateAssetId(operation[field]);
  for (const name of CATEGORY_FIELDS.map((field) => operation[field])) {
    if (name && newCategories.includes(name)) engine.categoryCalled(name);
  }
  // If another tab has deleted the operation in the meantime, it is added again.
  const storedOperation = engine.get()?.ops.find(({ id }) => id === operation.id);
  if (!storedOperation) return addOperationAndDetectedSplits(operation);
  const edited = openedOperation
    ? mergeConcurrentChanges(operation, openedOperation, storedOperation)
    : (operation as Operation);
  engine.updateOp(edited);
  return edited;
}

/** Saves the diary. If that succeeds, shows the trade card of a new sale, or a toast if there is no such card. */
export async function saveDiaryAndConfirmOperation(operation: Operation, isNew: boolean): Promise<void> {
  if (!(await app.afterDataChange())) return;
  if (isNew && operation.type === 'sell' && openTradeCard(operation.id, { fresh: true })) return;
  toast(isNew ? T('Операция добавлена — портфель пересчитан') : T('Операция обновлена'), 'ok');
}
