import { engine } from '../../diary/engine';
import { toast } from '../../foundation/ui/toasts';
import { errorMessage } from '../../foundation/helpers';

/** Returns whether the category was renamed. If the name is taken, shows an error and returns null. */
export function renameOrToast(from: string, to: string): boolean | null {
  try {
    return engine.renameCategory(from, to);
  } catch (error) {
    toast(errorMessage(error), 'err');
    return null;
  }
}
