import { engine } from '../../diary/engine';
import { emit } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { saveDiaryLater } from '../save';
import { applyAppearanceSettings } from './settings';

/** Switches to another theme. Returns false if no diary is open, or if the theme isn't available to this account. */
export function setSkin(id: string): boolean {
  const settings = engine.get()?.settings;
  if (!settings || QZ.cond?.skinOpen(id) === false) return false;
  settings.skin = id;
  saveDiaryLater();
  applyAppearanceSettings();
  emit('look:changed');
  return true;
}
