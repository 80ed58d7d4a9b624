/** What everything in the air is told about the day, and the few ways in which all of it moves. */
import type { Mood } from '../mood/moods';
import type { Random } from '../stage/chance';
import type { Outlines } from './outlines';

/** What both seasons know: each from 0 to 1, but the wind, which is in pixels a second. */
export type Levels = Record<'cloud' | 'dark' | 'storm' | 'sun' | 'gold' | 'wind', number>;

export interface Air<Own extends Levels = Levels> extends Outlines {
  random: Random;
  /** The levels as they are now, on their way to those of the mood. */
  cur: Own;
  mood: Mood;
  /** The factor of the animation's strength. */
  pw: number;
  splash: boolean;
  weatherOn: boolean;
  /** The season's own fall is switched on: the leaves, or the near flakes. */
  fallOn: boolean;
  /** Where the wind blows: 1 to the right, −1 to the left. */
  dir: number;
  /** The wind now, signed, and the gust's part of it. */
  wind: number;
  gust: number;
}

export const stormy = ({ cur }: Air): boolean => cur.storm > 0.3;

/** A value on its way to a goal; `share` is the part of the way that this step takes. */
export const toward = (value: number, goal: number, share: number): number =>
  value + (goal - value) * Math.min(1, share);

/** Steps every item and drops, in place, those for which the step answers false. */
export function keep<Item>(items: Item[], step: (item: Item, at: number) => boolean): void {
  let kept = 0;
  for (const [at, item] of items.entries()) if (step(item, at)) items[kept++] = item;
  items.length = kept;
}

/** The earliest of the moments that are set. */
export function earliest(...moments: number[]): number | null {
  const set = moments.filter(Boolean);
  return set.length > 0 ? Math.min(...set) : null;
}
