import { engine } from '../../diary/engine';
import { ui } from '../../foundation/ui';
import { util } from '../../foundation/util';

/** Whether anything was renamed; null when the name is taken, which the user is told. */
export function renameOrToast(from: string, to: string): boolean | null {
  try {
    return engine.renameCategory(from, to);
  } catch (error) {
    ui.toast(util.reasonOf(error), 'err');
    return null;
  }
}
