import { engine } from '../../diary/engine';
import type { Settings } from '../../diary/settings';

/**
 * Returns the stored sort order for screens that sort assets by figures only, or null if no diary is open. If the
 * assets are sorted by name, the stored order is changed to one by value.
 */
export function replaceNameSortWithValueSort(): Settings['sort'] | null {
  const settings = engine.get()?.settings;
  if (!settings) return null;
  if (settings.sort?.key === 'name') settings.sort = { ...settings.sort, key: 'value' };
  return settings.sort;
}
