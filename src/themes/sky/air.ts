/**
 * The weather, the wind and the page's measurements, which all parts of the autumn and winter animations share, and
 * small functions for moving particles.
 */
import type { Mood } from '../mood/moods';
import type { Random } from '../stage/random';
import type { PageOutlines } from './page-outlines';

/**
 * How strong each part of the weather is that autumn and winter have in common, from 0 to 1. Only `wind` is a speed in
 * pixels per second.
 */
export type SeasonWeather = Record<'cloud' | 'dark' | 'storm' | 'sun' | 'gold' | 'wind', number>;

export interface Air<Own extends SeasonWeather = SeasonWeather> extends PageOutlines {
  random: Random;
  /** The weather that is drawn now. After a change of the mood, it changes gradually to the new mood's weather. */
  cur: Own;
  mood: Mood;
  /** The factor for the user's setting "animation strength": 1 for normal, 0 for off. */
  animationFactor: number;
  splash: boolean;
  weatherOn: boolean;
  /** Whether the user's settings allow falling leaves (autumn) or large snowflakes (winter). */
  fallOn: boolean;
  /** The wind's direction: 1 to the right, −1 to the left. */
  windDirection: number;
  /**
   * The wind's speed now in pixels per second, negative when it blows to the left. `gust` is the part of the speed that
   * comes from a gust.
   */
  wind: number;
  gust: number;
}

export const isStormy = ({ cur }: Air): boolean => cur.storm > 0.3;

/** Returns `value` moved toward `goal` by `share` of the distance between them, and never beyond `goal`. */
export const moveToward = (value: number, goal: number, share: number): number =>
  value + (goal - value) * Math.min(1, share);

/** Calls `step` for every item and removes, in place, those for which it returns false. */
export function keepMatching<Item>(items: Item[], step: (item: Item, at: number) => boolean): void {
  let kept = 0;
  for (const [at, item] of items.entries()) if (step(item, at)) items[kept++] = item;
  items.length = kept;
}

/** Returns the earliest of the moments, or null if none is set. A moment of 0 counts as not set. */
export function findEarliestMoment(...moments: number[]): number | null {
  const set = moments.filter(Boolean);
  return set.length > 0 ? Math.min(...set) : null;
}
