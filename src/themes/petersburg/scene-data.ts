/**
 * The data from which the still parts of the city are painted. They are painted again when the JSON text of this data
 * changes.
 */
import { clamp } from '../../foundation/helpers';
import type { CityWeather } from './city-weather';
import type { DrawnCityInput } from './drawn-city';
import { getGloom, getSkyColours } from './sky';
import { type CityTime, getEveningLight } from './time';

export interface SceneData extends DrawnCityInput {
  weather: CityWeather;
  solar: number;
  /** Which of the two daytime pictures is used: "day" in bright weather, "dull" under clouds or in rain. */
  variant: 'day' | 'dull';
  /** The y of the upper and of the lower edge of the page's header, which contains the title. */
  top: number;
  head: number;
  /**
   * Whether the page's panes cover the window below the header, so that the city is visible only in a band beside the
   * title.
   */
  covered: boolean;
  light: boolean;
  /**
   * Whether the reflection in the drawn river moves. If so, it is drawn in every frame and left out of the still
   * picture.
   */
  ripples: boolean;
}

type Given = Pick<
  SceneData,
  'wall' | 'width' | 'height' | 'lines' | 'small' | 'graffiti' | 'light' | 'ripples' | 'top' | 'head' | 'covered'
>;

const toStep = (value: number, steps: number): number => Math.round(value * steps) / steps;

/**
 * Returns the y at which the far bank, or a similar point of a view without a river, is placed in the window: `bridge`
 * for the view with the bridge, `river` for the other views. `hero` is the y of the lower edge of the overview's first
 * card, and the far bank lies just above that edge. If `hero` is null, because the edge isn't known yet, a share of the
 * window's height is used.
 */
export function getHorizonLines(height: number, hero: number | null): SceneData['lines'] {
  const base = hero === null ? 0.31 * height : hero - 18;
  const held = (y: number): number => Math.round(clamp(y, 160, Math.max(200, 0.6 * height)));
  return { river: held(base), bridge: held(base - 40) };
}

/**
 * Returns the data for painting the city. The sun's position and the weather are rounded, so that the city isn't
 * painted again after every small change.
 */
export function createSceneData(given: Given, time: CityTime, levels: CityWeather): SceneData {
  const weather = { ...levels, wind: 0 };
  for (const name of Object.keys(weather) as (keyof CityWeather)[]) weather[name] = toStep(weather[name], 10);
  const alt = toStep(time.alt, 2);
  const { white } = time;
  return {
    ...given,
    weather,
    alt,
    white,
    solar: weather.sun > 0 ? toStep(time.solar, 10) : 0,
    sky: getSkyColours(alt, white, getGloom(weather)),
    lit: getEveningLight({ alt, white }),
    variant: levels.cloud > 0.55 || levels.dark > 0.3 || levels.rain > 0.1 ? 'dull' : 'day',
  };
}
