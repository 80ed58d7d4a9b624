import type { NewOperation, Operation } from '../../diary/types';
import { applyPatch, createPatch } from '../../foundation/storage/patch';
import { deepCopy } from '../../foundation/helpers';

/**
 * Combines an edited operation with changes that another tab has stored while the form was open. A field that both have
 * changed gets the value from the form.
 */
export function mergeConcurrentChanges(edited: NewOperation, opened: Operation, stored: Operation): Operation {
  if (!createPatch(opened, stored)) return edited as Operation;
  const formChanges = createPatch(opened, edited);
  return formChanges ? (applyPatch(deepCopy(stored), formChanges) as Operation) : stored;
}
