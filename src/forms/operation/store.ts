import { app } from '../../app/app';
import { ASSET_FIELDS, CATEGORY_FIELDS } from '../../diary/document/op-fields';
import { engine } from '../../diary/engine';
import type { NewOp, Op } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { ensureBuiltinAsset } from '../draft/built-in';
import { addOperation } from '../split';
import { tradeCard } from '../trade-card/sheet';
import { withLaterChanges } from './later-changes';
import { toast } from '../../foundation/ui/toasts';

/** Writes an operation into the diary, with the coins and the categories that it only named so far; `opened`: as the form found it. */
export function storeOperation(op: NewOp, fresh: readonly string[], opened?: Op): Op {
  for (const field of ASSET_FIELDS) if (op[field]) op[field] = ensureBuiltinAsset(op[field]);
  for (const name of CATEGORY_FIELDS.map((field) => op[field])) {
    if (name && fresh.includes(name)) engine.categoryCalled(name);
  }
  // One that another tab has deleted meanwhile is written anew.
  const there = engine.get()?.ops.find(({ id }) => id === op.id);
  if (!there) return addOperation(op);
  const edited = opened ? withLaterChanges(op, opened, there) : (op as Op);
  engine.updateOp(edited);
  return edited;
}

/** A new sale answers with its card, everything else with a short word. */
export async function notifyStored(op: Op, isNew: boolean): Promise<void> {
  if (!(await app.afterDataChange())) return;
  if (isNew && op.type === 'sell' && tradeCard(op.id, { fresh: true })) return;
  toast(isNew ? T('Операция добавлена — портфель пересчитан') : T('Операция обновлена'), 'ok');
}
