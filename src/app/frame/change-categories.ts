import { engine } from '../../diary/engine';
import { save } from '../save';
import { redrawApp } from './redraw';

/**
 * Switches categories on or off. The portfolio page has a tab only while they are on. With `isQuiet` the page isn't
 * drawn again, so the caller must do that.
 */
export function setCategories(isOn: boolean, isQuiet = false): void {
  const settings = engine.get()?.settings;
  if (!settings) return;
  settings.useCats = isOn;
  save();
  if (!isQuiet) redrawApp();
}
