/** The settings of a theme, which are stored as a record in the diary's settings. */
import { engine } from '../../diary/engine';
import { isRecord } from '../../foundation/type-guards';

/** The names of these records. */
export type ThemeSettingsKey = 'autumn' | 'winter' | 'spb' | 'fb' | 'bull' | 'ws' | 'seasonFx';

/**
 * The defaults of all themes with a mood. Stored values may be any text, so code that reads them treats an unknown
 * value as the default.
 */
export const DEFAULT_MOOD_SETTINGS = { power: 'normal', sens: 'normal', src: 'market', fixed: 'sun' };
export type MoodSettings = typeof DEFAULT_MOOD_SETTINGS;

/**
 * Returns the stored record itself, with missing fields set to their defaults; changes to it are saved with the diary.
 * Without an open diary it returns a copy of the defaults.
 */
export function getThemeSettings<Own extends object>(key: ThemeSettingsKey, defaults: Own): Own {
  const settings = engine.get()?.settings;
  if (!settings) return { ...defaults };
  const stored = settings[key];
  const record = isRecord(stored) ? stored : (settings[key] = {} as Record<string, unknown>);
  for (const [field, usual] of Object.entries(defaults)) {
    if (typeof record[field] !== typeof usual || record[field] === '') record[field] = usual;
  }
  return record as Own;
}

/**
 * The factor by which a theme multiplies its number of moving things and their frame rates. `power` is the user's
 * choice of animation strength.
 */
export function getAnimationFactor(power: string, soft = 0.55): number {
  return new Map(Object.entries({ off: 0, soft, max: 1.6 })).get(power) ?? 1;
}
