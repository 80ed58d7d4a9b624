import { engine } from '../../diary/engine';
import type { Settings } from '../../diary/settings';

/**
 * Returns the stored sort order of the assets, or null if no diary is open. The screens that use this function can't
 * sort by name, so a stored order by name is first changed to an order by value.
 */
export function replaceNameSortWithValueSort(): Settings['sort'] | null {
  const settings = engine.get()?.settings;
  if (!settings) return null;
  if (settings.sort?.key === 'name') settings.sort = { ...settings.sort, key: 'value' };
  return settings.sort;
}
