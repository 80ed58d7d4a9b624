/** The settings of a theme, which are stored as a record in the diary's settings. */
import { engine } from '../../diary/engine';
import { isRecord } from '../../foundation/type-guards';

/** The names under which the themes' settings are stored in the diary's settings. */
export type ThemeSettingsKey = 'autumn' | 'winter' | 'spb' | 'fb' | 'bull' | 'ws' | 'seasonFx';

/**
 * The defaults of the settings that all themes with a mood have. Stored values may be any text. Code that reads them
 * treats an unknown value as the default; only for an unknown `fixed` mood, the theme shows the mood of today's change
 * instead.
 */
export const DEFAULT_MOOD_SETTINGS = { power: 'normal', sens: 'normal', src: 'market', fixed: 'sun' };
export type MoodSettings = typeof DEFAULT_MOOD_SETTINGS;

/**
 * Returns the stored record itself, so changes to it are saved with the diary. Fields that are missing, empty or of the
 * wrong type are set to their defaults first. Without an open diary, a copy of the defaults is returned.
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
 * Returns the factor on which the number of moving things in a theme and their frame rate depend: 0 for "off", 1 for
 * "normal". `power` is the user's choice of animation strength, `soft` the factor for the choice "soft".
 */
export function getAnimationFactor(power: string, soft = 0.55): number {
  return new Map(Object.entries({ off: 0, soft, max: 1.6 })).get(power) ?? 1;
}
