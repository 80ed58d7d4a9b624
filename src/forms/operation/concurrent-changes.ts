import { applyPatch, createPatch } from '../../foundation/storage/patch';
import { deepCopy } from '../../foundation/helpers';

/**
 * Returns the stored operation, asset or stake with the user's changes, which are the differences between `opened` and
 * `edited`. All other fields keep their stored values, which another tab may have changed while the form was open.
 */
export function mergeConcurrentChanges<Entry extends object>(edited: object, opened: object, stored: Entry): Entry {
  if (!createPatch(opened, stored)) return edited as Entry;
  const formChanges = createPatch(opened, edited);
  return formChanges ? (applyPatch(deepCopy(stored), formChanges) as Entry) : stored;
}
