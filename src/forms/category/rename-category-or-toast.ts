import { engine } from '../../diary/engine';
import { toast } from '../../foundation/ui/toasts';
import { getErrorMessage } from '../../foundation/helpers';

/**
 * Renames a category and returns true. Returns false if there is nothing to rename. If the new name is taken, shows an
 * error and returns null.
 */
export function renameCategoryOrShowError(from: string, to: string): boolean | null {
  try {
    return engine.renameCategory(from, to);
  } catch (error) {
    toast(getErrorMessage(error), 'err');
    return null;
  }
}
