/**
 * The state of the air that everything in an autumn or winter sky shares, and small functions for moving things in it.
 */
import type { Mood } from '../mood/moods';
import type { Random } from '../stage/random';
import type { PageOutlines } from './page-outlines';

/** The weather's parts that both seasons have, from 0 to 1. Only the wind is in pixels per second. */
export type SeasonWeather = Record<'cloud' | 'dark' | 'storm' | 'sun' | 'gold' | 'wind', number>;

export interface Air<Own extends SeasonWeather = SeasonWeather> extends PageOutlines {
  random: Random;
  /** The weather at this moment, which changes gradually toward that of the mood. */
  cur: Own;
  mood: Mood;
  /** The factor of the animation's strength. */
  animationFactor: number;
  splash: boolean;
  weatherOn: boolean;
  /** Whether the season's falling things are switched on: leaves, or large snowflakes. */
  fallOn: boolean;
  /** The wind's direction: 1 to the right, −1 to the left. */
  windDirection: number;
  /** The wind's speed now, negative to the left; `gust` is the part that a gust adds. */
  wind: number;
  gust: number;
}

export const isStormy = ({ cur }: Air): boolean => cur.storm > 0.3;

/** Moves a value toward `goal` by `share` of the distance. */
export const moveToward = (value: number, goal: number, share: number): number =>
  value + (goal - value) * Math.min(1, share);

/** Calls `step` for every item and removes, in place, those for which it returns false. */
export function keepMatching<Item>(items: Item[], step: (item: Item, at: number) => boolean): void {
  let kept = 0;
  for (const [at, item] of items.entries()) if (step(item, at)) items[kept++] = item;
  items.length = kept;
}

/** The earliest of these moments; 0 means that a moment isn't set. */
export function findEarliestMoment(...moments: number[]): number | null {
  const set = moments.filter(Boolean);
  return set.length > 0 ? Math.min(...set) : null;
}
