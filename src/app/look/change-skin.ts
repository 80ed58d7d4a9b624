import { engine } from '../../diary/engine';
import { QZ } from '../../foundation/qz';
import { redrawAll } from '../frame/redraw';
import { refreshLive } from '../live/refresh-live';
import { save } from '../save';
import { applySettings } from './settings';

/** False when the skin is closed to this account. */
export function setSkin(id: string): boolean {
  const settings = engine.get()?.settings;
  if (!settings || QZ.cond?.skinOpen(id) === false) return false;
  settings.skin = id;
  save();
  applySettings();
  redrawAll();
  // The new living theme gets its mood at once.
  refreshLive();
  return true;
}
