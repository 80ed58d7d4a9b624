/** The weather of the Petersburg theme for each mood. */
import { getMoodDepth, type Mood } from '../mood/moods';

/** The strength of each part of the weather, from 0 to 1, except for `wind`, which runs from 8 to 90. */
export type CityWeather = Record<'cloud' | 'dark' | 'rain' | 'fog' | 'flood' | 'sun' | 'gold' | 'wind', number>;

const CALM: CityWeather = { cloud: 0.25, dark: 0, rain: 0, fog: 0, flood: 0, sun: 0, gold: 0, wind: 8 };

const BY_DEPTH: Record<Mood, (k: number) => Partial<CityWeather>> = {
  gold: () => ({ sun: 0.9, gold: 1, cloud: 0.1, wind: 10 }),
  sun: (k) => ({ sun: 0.55 + 0.45 * k, cloud: 0.3 - 0.2 * k }),
  clouds: () => ({ cloud: 0.75, dark: 0.25, wind: 12 }),
  rain: (k) => ({ cloud: 0.9, dark: 0.45 + 0.25 * k, rain: 0.35 + 0.5 * k, fog: 0.35 + 0.35 * k, wind: 20 + 20 * k }),
  storm: (k) => ({ cloud: 1, dark: 0.85, rain: 0.9, fog: 0.3, flood: 0.6 + 0.4 * k, wind: 60 + 30 * k }),
};

/**
 * Returns the weather for a mood. The day's change decides how strong the weather is. Without a mood the weather is
 * calm.
 */
export function getCityWeather(mood: Mood | null, change: number | null = null, sens?: string): CityWeather {
  return { ...CALM, ...(mood && BY_DEPTH[mood](getMoodDepth(mood, change, sens))) };
}
