import { engine } from '../../diary/engine';
import { toast } from '../../foundation/ui/toasts';
import { getErrorMessage } from '../../foundation/helpers';

/** Returns whether the category was renamed. If the name is taken, shows an error and returns null. */
export function renameCategoryOrShowError(from: string, to: string): boolean | null {
  try {
    return engine.renameCategory(from, to);
  } catch (error) {
    toast(getErrorMessage(error), 'err');
    return null;
  }
}
