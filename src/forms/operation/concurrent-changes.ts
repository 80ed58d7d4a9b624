import type { NewOperation, Operation } from '../../diary/types';
import { applyPatch, createPatch } from '../../foundation/storage/patch';
import { deepCopy } from '../../foundation/helpers';

/**
 * An edited operation as it is to be stored. What another tab changed in it while the form was open stays,
 * unless the form changed the same.
 */
export function mergeConcurrentChanges(op: NewOperation, opened: Operation, stored: Operation): Operation {
  if (!createPatch(opened, stored)) return op as Operation;
  const typed = createPatch(opened, op);
  return typed ? (applyPatch(deepCopy(stored), typed) as Operation) : stored;
}
