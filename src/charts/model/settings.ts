/** What all charts share lies in the open diary's settings. Anything may stand there: what is malformed reads as empty. */
import { save } from '../../app/save';
import { engine } from '../../diary/engine';
import type { Settings } from '../../diary/settings';
import { isRecord, recordOrEmpty } from '../../foundation/type-guards';

export type SettingsRecord = Record<string, unknown>;

/** Without an open diary a throw-away record: readers get their defaults and nothing is kept. */
export function getChartSettings(): Partial<Settings> {
  return engine.get()?.settings ?? {};
}

/** The record under a key, for reading: nothing is made by asking. */
export function readSettingsRecord(key: keyof Settings): Readonly<SettingsRecord>;
export function readSettingsRecord(key: string, within: SettingsRecord): Readonly<SettingsRecord>;
export function readSettingsRecord(key: string, within: SettingsRecord = getChartSettings()): Readonly<SettingsRecord> {
  const found = Object.hasOwn(within, key) ? within[key] : null;
  return recordOrEmpty(found);
}

/** The record under a key, for writing: made when it is missing or malformed. */
export function ensureSettingsRecord(key: keyof Settings): SettingsRecord;
export function ensureSettingsRecord(key: string, within: SettingsRecord): SettingsRecord;
export function ensureSettingsRecord(key: string, within: SettingsRecord = getChartSettings()): SettingsRecord {
  const found = within[key];
  return isRecord(found) ? found : (within[key] = {});
}

const MOST_INSTRUMENTS = 120;

/** Keeps an instrument's value. With too many instruments the one kept longest goes, but never this one. Doesn't save. */
export function storeForInstrument(key: 'chartDraw' | 'chartPaneLayout', instrument: string, value: unknown): void {
  const kept = ensureSettingsRecord(key);
  kept[instrument] = value;
  const instruments = Object.keys(kept);
  const oldest = instruments.find((other) => other !== instrument);
  if (oldest !== undefined && instruments.length > MOST_INSTRUMENTS) delete kept[oldest];
}

export type ToolFlag = 'magnet' | 'keep' | 'lock' | 'hide' | 'hideStudies';

export function flag(name: ToolFlag): boolean {
  return Boolean(readSettingsRecord('chartKit')[name]);
}

export function setFlag(name: ToolFlag, value: unknown): void {
  ensureSettingsRecord('chartKit')[name] = Boolean(value);
  save();
}
