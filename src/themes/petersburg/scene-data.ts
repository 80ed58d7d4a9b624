/**
 * All the data from which the still parts of the city are painted. Written as text, it is the key by which a change is
 * noticed.
 */
import { clamp } from '../../foundation/helpers';
import type { CityWeather } from './city-weather';
import type { DrawnCityInput } from './drawn-city';
import { getGloom, getSkyColours } from './sky';
import { type CityTime, getEveningLight } from './time';

export interface SceneData extends DrawnCityInput {
  weather: CityWeather;
  solar: number;
  /** Which of the two pictures of the day: bright, or under clouds. */
  variant: 'day' | 'dull';
  /** Where the page begins, below the workspace's tabs, and where its title ends. */
  top: number;
  head: number;
  /** Whether panes begin at that place, so that only a band beside the title shows the city. */
  covered: boolean;
  light: boolean;
  /** Whether the reflection is left out, because the drawn river ripples in every frame. */
  ripples: boolean;
}

type Given = Pick<
  SceneData,
  'wall' | 'width' | 'height' | 'lines' | 'small' | 'graffiti' | 'light' | 'ripples' | 'top' | 'head' | 'covered'
>;

const toStep = (value: number, steps: number): number => Math.round(value * steps) / steps;

/**
 * The height of the river's line and of the line in the view with the bridge. `hero` is where the overview's first card
 * ends; the far bank is just above that edge.
 */
export function getHorizonLines(height: number, hero: number | null): SceneData['lines'] {
  const base = hero === null ? 0.31 * height : hero - 18;
  const held = (y: number): number => Math.round(clamp(y, 160, Math.max(200, 0.6 * height)));
  return { river: held(base), bridge: held(base - 40) };
}

/** The sun and the weather are rounded, so that the scene is painted again only now and then. */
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
