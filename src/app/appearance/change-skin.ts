import { engine } from '../../diary/engine';
import { emit } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { save } from '../save';
import { applySettings } from './settings';

/** Switches to another theme. Returns false if no diary is open, or if the theme isn't available to this account. */
export function setSkin(id: string): boolean {
  const settings = engine.get()?.settings;
  if (!settings || QZ.cond?.skinOpen(id) === false) return false;
  settings.skin = id;
  save();
  applySettings();
  emit('look:changed');
  return true;
}
