import { engine } from '../../diary/engine';
import type { Settings } from '../../diary/settings';

/** The screens that show worth don't sort by name: their order is that of the figures. */
export function getFigureSort(): Settings['sort'] | null {
  const settings = engine.get()?.settings;
  if (!settings) return null;
  if (settings.sort?.key === 'name') settings.sort = { ...settings.sort, key: 'value' };
  return settings.sort;
}
