/** The names of the stadium's pictures, and the choice of pictures for each mood and time of day. */
import type { Mood } from '../mood/moods';
import { createPictureCache } from '../scene/picture-cache';
import type { MatchTime } from './match-time';

export const PLAYERS = 'players';
export const DAY = 'stadium-day';
export const NIGHT = 'stadium-night';
const EMPTYING = 'stadium-night-empty';

export const stadiumPictures = createPictureCache('img/fb3d', (name) => name !== PLAYERS);

export type Variants = readonly [base: string] | readonly [base: string, laidOver: string];

export function getStadiumPictures(mood: Mood, time: MatchTime): Variants {
  if (mood === 'storm') return [EMPTYING];
  if (time === 'day') return mood === 'rain' ? [DAY, NIGHT] : [DAY];
  return time === 'night' ? [NIGHT] : [NIGHT, DAY];
}
