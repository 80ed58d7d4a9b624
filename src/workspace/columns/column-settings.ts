/** Stores which columns of each list the user shows, and their widths, on this device. */
import { store } from '../../foundation/store';
import { recordOrEmpty } from '../../foundation/type-guards';
import type { ColumnSettings } from './column-widths';

const RECORD_NAME = 'qz-cols';

let settingsByList: Record<string, unknown> | null = null;

function readSettings(): Record<string, unknown> {
  return (settingsByList ??= recordOrEmpty(store.loadAux(RECORD_NAME)));
}

/**
 * Returns the stored settings of a list's columns. A caller that changes the returned object must then call
 * `saveColumnSettings`.
 */
export function getStoredColumnSettings(listName: string): ColumnSettings {
  const { w, vis } = recordOrEmpty(readSettings()[listName]);
  const settings = { w: recordOrEmpty(w), vis: recordOrEmpty(vis) };
  readSettings()[listName] = settings;
  return settings;
}

export function resetColumnSettingsInMemory(listName: string): void {
  delete readSettings()[listName];
}

export function saveColumnSettings(): void {
  store.saveAux(RECORD_NAME, readSettings());
}

/** Makes the next access read the column settings from storage again. */
export function clearColumnSettingsCache(): void {
  settingsByList = null;
}
