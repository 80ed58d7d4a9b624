/** The weather of the winter theme for each mood. */
import { getMoodDepth, isMood, type Mood } from '../mood/moods';
import type { SeasonWeather } from '../sky/air';

/** `ice` is the frost at the window's edges, `glint` the glittering ice in the air. */
export type WinterWeather = SeasonWeather & Record<'snow' | 'ice' | 'glint', number>;

const QUIET_SNOW: WinterWeather = {
  cloud: 0,
  dark: 0,
  snow: 0.3,
  storm: 0,
  sun: 0,
  gold: 0,
  ice: 0,
  glint: 0,
  wind: 12,
};

const BY_DEPTH: Record<Mood, (k: number) => Partial<WinterWeather>> = {
  gold: (k) => ({ sun: 1, gold: 0.6 + 0.4 * k, snow: 0.22, glint: 1, wind: 9 }),
  sun: (k) => ({ sun: 0.55 + 0.45 * k, cloud: 0.2 * (1 - k), snow: 0.12, glint: 0.55 + 0.45 * k, wind: 8 }),
  clouds: (k) => ({ cloud: 0.75, dark: 0.25 + 0.15 * k, snow: 0.55, wind: 16 }),
  rain: (k) => ({ cloud: 0.9, dark: 0.5 + 0.3 * k, snow: 0.6 + 0.25 * k, ice: 0.65 + 0.35 * k, wind: 46 + 60 * k }),
  storm: (k) => ({ cloud: 1, dark: 1, snow: 1, storm: 0.65 + 0.35 * k, ice: 1, wind: 190 + 90 * k }),
};

/**
 * Returns the weather for a mood. `ret` is the day's change, which decides how strong the weather is within the mood.
 * An unknown mood gives light snow and a cloudless sky.
 */
export function getWinterWeather(mood: string, ret?: number | null, sens?: string): WinterWeather {
  return { ...QUIET_SNOW, ...(isMood(mood) && BY_DEPTH[mood](getMoodDepth(mood, ret, sens))) };
}
