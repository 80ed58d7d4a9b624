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

/** Writes an operation into the diary, with the coins and the categories that it only named so far; `opened`: as the form found it. */
export function storeOperation(op: NewOperation, fresh: readonly string[], opened?: Operation): Operation {
  for (const field of ASSET_FIELDS) if (op[field]) op[field] = ensureBuiltinAsset(op[field]);
  for (const name of CATEGORY_FIELDS.map((field) => op[field])) {
    if (name && fresh.includes(name)) engine.categoryCalled(name);
  }
  // One that another tab has deleted meanwhile is written anew.
  const there = engine.get()?.ops.find(({ id }) => id === op.id);
  if (!there) return addOperationWithSplits(op);
  const edited = opened ? mergeConcurrentChanges(op, opened, there) : (op as Operation);
  engine.updateOp(edited);
  return edited;
}

/** A new sale answers with its card, everything else with a short word. */
export async function notifyStored(op: Operation, isNew: boolean): Promise<void> {
  if (!(await app.afterDataChange())) return;
  if (isNew && op.type === 'sell' && tradeCard(op.id, { fresh: true })) return;
  toast(isNew ? T('Операция добавлена — портфель пересчитан') : T('Операция обновлена'), 'ok');
}
