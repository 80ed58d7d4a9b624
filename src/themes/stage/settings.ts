/** A theme's own record in the diary's settings. */
import { engine } from '../../diary/engine';
import { isRecord } from '../../foundation/type-guards';

/** The setting that a theme keeps its record in. */
export type ThemeKey = 'autumn' | 'winter' | 'spb' | 'fb' | 'bull' | 'ws' | 'seasonFx';

/** What every theme with a mood keeps. A stored text may be any text: whoever reads it treats the unknown as the default. */
export const MOOD_DEFAULTS = { power: 'normal', sens: 'normal', src: 'market', fixed: 'sun' };
export type MoodSettings = typeof MOOD_DEFAULTS;

/** The stored record itself, with what it lacked filled in. Before a diary is open, the defaults, which nobody keeps. */
export function themeSettings<Own extends object>(key: ThemeKey, defaults: Own): Own {
  const settings = engine.get()?.settings;
  if (!settings) return { ...defaults };
  const stored = settings[key];
  const record = isRecord(stored) ? stored : (settings[key] = {} as Record<string, unknown>);
  for (const [field, usual] of Object.entries(defaults)) {
    if (typeof record[field] !== typeof usual || record[field] === '') record[field] = usual;
  }
  return record as Own;
}

/** How much a theme moves, as a factor of its counts and rates. */
export function powerFactor(power: string, soft = 0.55): number {
  return new Map(Object.entries({ off: 0, soft, max: 1.6 })).get(power) ?? 1;
}
