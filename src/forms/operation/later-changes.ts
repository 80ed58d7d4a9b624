import type { NewOp, Op } from '../../diary/types';
import { applied, changesBetween } from '../../foundation/storage/patch';
import { deepCopy } from '../../foundation/helpers';

/**
 * An edited operation as it is to be stored. What another tab changed in it while the form was open stays,
 * unless the form changed the same.
 */
export function withLaterChanges(op: NewOp, opened: Op, stored: Op): Op {
  if (!changesBetween(opened, stored)) return op as Op;
  const typed = changesBetween(opened, op);
  return typed ? (applied(deepCopy(stored), typed) as Op) : stored;
}
