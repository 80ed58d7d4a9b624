/** The weather of the autumn theme for each mood. */
import { getMoodDepth, isMood, type Mood } from './moods';

/** The strength of each part of the weather, from 0 to 1, except for `wind`, which is in pixels per second. */
export type AutumnWeather = Record<'cloud' | 'dark' | 'rain' | 'storm' | 'sun' | 'gold' | 'wind', number>;

const NO_WEATHER: AutumnWeather = { cloud: 0, dark: 0, rain: 0, storm: 0, sun: 0, gold: 0, wind: 16 };

const BY_DEPTH: Record<Mood, (k: number) => Partial<AutumnWeather>> = {
  gold: (k) => ({ sun: 1, gold: 0.6 + 0.4 * k, wind: 24 }),
  sun: (k) => ({ sun: 0.5 + 0.5 * k, cloud: 0.25 * (1 - k), wind: 14 }),
  clouds: (k) => ({ cloud: 0.8, dark: 0.3 + 0.15 * k, wind: 20 }),
  rain: (k) => ({ cloud: 0.9, dark: 0.5 + 0.3 * k, rain: 0.35 + 0.65 * k, wind: 34 + 50 * k }),
  storm: (k) => ({ cloud: 1, dark: 1, rain: 1, storm: 0.65 + 0.35 * k, wind: 110 + 60 * k }),
};

/**
 * Returns the weather for a mood. The day's change `ret` decides how strong the weather is. If `mood` isn't a known
 * mood, there is only a light wind.
 */
export function getAutumnWeather(mood: string, ret?: number | null, sens?: string): AutumnWeather {
  return { ...NO_WEATHER, ...(isMood(mood) && BY_DEPTH[mood](getMoodDepth(mood, ret, sens))) };
}
