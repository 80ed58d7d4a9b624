import { app } from '../../app/app';
import { ASSET_FIELDS, CATEGORY_FIELDS } from '../../diary/document/operation-fields';
import { engine } from '../../diary/engine';
import type { NewOperation, Operation } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { ensureBuiltinAsset } from '../draft/built-in';
import { addOperationWithSplits } from '../split';
import { tradeCard } from '../trade-card/sheet';
import { mergeConcurrentChanges } from './concurrent-changes';
import { toast } from '../../foundation/ui/toasts';

/**
 * Stores an operation, together with new stablecoins and categories that it refers to. `openedOperation` is the
 * operation as it was when the form opened.
 */
export function storeOperation(op: NewOperation, fresh: readonly string[], opened?: Operation): Operation {
  for (const field of ASSET_FIELDS) if (op[field]) op[field] = ensureBuiltinAsset(op[field]);
  for (const name of CATEGORY_FIELDS.map((field) => op[field])) {
    if (name && fresh.includes(name)) engine.categoryCalled(name);
  }
  // If another tab has deleted the operation in the meantime, it is added again.
  const there = engine.get()?.ops.find(({ id }) => id === op.id);
  if (!there) return addOperationWithSplits(op);
  const edited = opened ? mergeConcurrentChanges(op, opened, there) : (op as Operation);
  engine.updateOp(edited);
  return edited;
}

/**
 * Tells the user that the operation is stored: a new sale opens its trade card, and any other operation shows a toast.
 */
export async function notifyStored(op: Operation, isNew: boolean): Promise<void> {
  if (!(await app.afterDataChange())) return;
  if (isNew && op.type === 'sell' && tradeCard(op.id, { fresh: true })) return;
  toast(isNew ? T('Операция добавлена — портфель пересчитан') : T('Операция обновлена'), 'ok');
}
