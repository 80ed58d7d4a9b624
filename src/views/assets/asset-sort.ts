import { engine } from '../../diary/engine';
import type { Settings } from '../../diary/settings';

/**
 * Returns the sort order for screens that sort assets by figures only. A stored order by name is replaced with one by
 * value.
 */
export function getAssetSortOrder(): Settings['sort'] | null {
  const settings = engine.get()?.settings;
  if (!settings) return null;
  if (settings.sort?.key === 'name') settings.sort = { ...settings.sort, key: 'value' };
  return settings.sort;
}
