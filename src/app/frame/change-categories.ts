import { engine } from '../../diary/engine';
import { save } from '../save';
import { redrawAll } from './redraw';

/** Categories come or go, and the portfolio's tab with them. `quiet`: the caller draws by itself. */
export function setCategories(on: boolean, quiet = false): void {
  const settings = engine.get()?.settings;
  if (!settings) return;
  settings.useCats = on;
  save();
  if (!quiet) redrawAll();
}
