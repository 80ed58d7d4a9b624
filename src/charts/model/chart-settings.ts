/** Reads and changes the settings for charts in the open diary. A stored value that is malformed is read as empty. */
import { saveDiaryLater } from '../../app/save';
import { engine } from '../../diary/engine';
import type { Settings } from '../../diary/settings';
import { isRecord, recordOrEmpty } from '../../foundation/type-guards';

export type SettingsRecord = Record<string, unknown>;

/**
 * Returns the settings of the open diary. If no diary is open, returns a new empty object, and changes to that object
 * are lost.
 */
export function getOpenDiarySettings(): Partial<Settings> {
  return engine.get()?.settings ?? {};
}

/**
 * Returns an object from the open diary's settings, or an empty one if it is missing or malformed. The caller must not
 * change it. If `parent` is given, the object is read from there instead.
 */
export function readNestedSettings(key: keyof Settings): Readonly<SettingsRecord>;
export function readNestedSettings(key: string, parent: SettingsRecord): Readonly<SettingsRecord>;
export function readNestedSettings(
  key: string,
  parent: SettingsRecord = getOpenDiarySettings(),
): Readonly<SettingsRecord> {
  const found = Object.hasOwn(parent, key) ? parent[key] : null;
  return recordOrEmpty(found);
}

/**
 * Returns the object that `parent` contains under `key`, so that the caller can change it. If the object is missing or
 * malformed, an empty one is stored first. By default, `parent` is the open diary's settings.
 */
export function ensureNestedSettings(key: keyof Settings): SettingsRecord;
export function ensureNestedSettings(key: string, parent: SettingsRecord): SettingsRecord;
export function ensureNestedSettings(key: string, parent: SettingsRecord = getOpenDiarySettings()): SettingsRecord {
  const found = parent[key];
  return isRecord(found) ? found : (parent[key] = {});
}

const MAX_INSTRUMENTS = 120;

/**
 * Stores the drawings or the pane layout of an instrument without saving the diary. If more than `MAX_INSTRUMENTS`
 * instruments have such an entry, the oldest entry is removed.
 */
export function setInstrumentSetting(
  settingName: 'chartDraw' | 'chartPaneLayout',
  instrumentKey: string,
  value: unknown,
): void {
  const valuesByInstrument = ensureNestedSettings(settingName);
  valuesByInstrument[instrumentKey] = value;
  const instruments = Object.keys(valuesByInstrument);
  const oldest = instruments.find((other) => other !== instrumentKey);
  if (oldest !== undefined && instruments.length > MAX_INSTRUMENTS) delete valuesByInstrument[oldest];
}

/** Options of the drawing toolbar that can be on or off. */
export type ToolFlag = 'magnet' | 'keep' | 'lock' | 'hide' | 'hideStudies';

export function isDrawingToolbarOptionOn(name: ToolFlag): boolean {
  return Boolean(readNestedSettings('chartKit')[name]);
}

export function setDrawingToolbarOption(name: ToolFlag, value: unknown): void {
  ensureNestedSettings('chartKit')[name] = Boolean(value);
  saveDiaryLater();
}
