import { engine } from '../../diary/engine';
import { saveDiaryLater } from '../save';
import { redrawApp } from './redraw';

/**
 * Turns categories on or off. While they are off, the tab bar has no tab for the portfolio page. If `isQuiet` is true,
 * nothing is redrawn, and the caller has to do it.
 */
export function setCategoriesEnabled(isOn: boolean, isQuiet = false): void {
  const settings = engine.get()?.settings;
  if (!settings) return;
  settings.useCats = isOn;
  saveDiaryLater();
  if (!isQuiet) redrawApp();
}
