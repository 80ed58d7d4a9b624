/** What all charts share lies in the open diary's settings. Anything may stand there: what is malformed reads as empty. */
import { save } from '../../app/save';
import { engine } from '../../diary/engine';
import type { Settings } from '../../diary/settings';
import { isRecord, recordOr } from '../../foundation/untrusted';

export type Stored = Record<string, unknown>;

/** Without an open diary a throw-away record: readers get their defaults and nothing is kept. */
export function chartSettings(): Partial<Settings> {
  return engine.get()?.settings ?? {};
}

/** The record under a key, for reading: nothing is made by asking. */
export function recordOf(key: keyof Settings): Readonly<Stored>;
export function recordOf(key: string, within: Stored): Readonly<Stored>;
export function recordOf(key: string, within: Stored = chartSettings()): Readonly<Stored> {
  const found = Object.hasOwn(within, key) ? within[key] : null;
  return recordOr(found);
}

/** The record under a key, for writing: made when it is missing or malformed. */
export function ownRecord(key: keyof Settings): Stored;
export function ownRecord(key: string, within: Stored): Stored;
export function ownRecord(key: string, within: Stored = chartSettings()): Stored {
  const found = within[key];
  return isRecord(found) ? found : (within[key] = {});
}

const MOST_INSTRUMENTS = 120;

/** Keeps an instrument's value. With too many instruments the one kept longest goes, but never this one. Doesn't save. */
export function keepByInstrument(key: 'chartDraw' | 'chartPaneLayout', instrument: string, value: unknown): void {
  const kept = ownRecord(key);
  kept[instrument] = value;
  const instruments = Object.keys(kept);
  const oldest = instruments.find((other) => other !== instrument);
  if (oldest !== undefined && instruments.length > MOST_INSTRUMENTS) delete kept[oldest];
}

export type ToolFlag = 'magnet' | 'keep' | 'lock' | 'hide' | 'hideStudies';

export function flag(name: ToolFlag): boolean {
  return Boolean(recordOf('chartKit')[name]);
}

export function setFlag(name: ToolFlag, value: unknown): void {
  ownRecord('chartKit')[name] = Boolean(value);
  save();
}
