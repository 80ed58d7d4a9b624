import { engine } from '../../diary/engine';
import { toast } from '../../foundation/ui/toasts';
import { errorMessage } from '../../foundation/helpers';

/** Whether anything was renamed; null when the name is taken, which the user is told. */
export function renameOrToast(from: string, to: string): boolean | null {
  try {
    return engine.renameCategory(from, to);
  } catch (error) {
    toast(errorMessage(error), 'err');
    return null;
  }
}
