import { engine } from '../../diary/engine';
import { save } from '../save';
import { redrawApp } from './redraw';

/** Switches categories on or off, and with them the portfolio's tab. With `isQuiet` the caller must redraw the page. */
export function setCategories(isOn: boolean, isQuiet = false): void {
  const settings = engine.get()?.settings;
  if (!settings) return;
  settings.useCats = isOn;
  save();
  if (!isQuiet) redrawApp();
}
