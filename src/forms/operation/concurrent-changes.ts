import type { NewOperation, Operation } from '../../diary/types';
import { applyPatch, createPatch } from '../../foundation/storage/patch';
import { deepCopy } from '../../foundation/helpers';

/**
 * Returns the stored operation with the user's changes, which are the differences between `opened` and `edited`. All
 * other fields keep their stored values, which another tab may have changed while the form was open.
 */
export function mergeConcurrentChanges(edited: NewOperation, opened: Operation, stored: Operation): Operation {
  if (!createPatch(opened, stored)) return edited as Operation;
  const formChanges = createPatch(opened, edited);
  return formChanges ? (applyPatch(deepCopy(stored), formChanges) as Operation) : stored;
}
