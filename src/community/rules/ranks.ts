/** The ranks of users, which depend on their rating. Names are Russian phrases for `T`. */

export type Rank = readonly [from: number, name: string, emoji: string];

/** The ranks for ratings of zero or more, the lowest first. `from` is the lowest rating of the rank. */
export const RATING_LEVELS: readonly Rank[] = [
  [0, 'Новичок', '🌱'],
  [30, 'Креветка', '🦐'],
  [100, 'Краб', '🦀'],
  [250, 'Трейдер', '📈'],
  [500, 'Аналитик', '🔎'],
  [1000, 'Алмазные руки', '💎'],
  [2000, 'Дельфин', '🐬'],
  [3500, 'Акула', '🦈'],
  [6000, 'Управляющий фондом', '🏦'],
  [10000, 'Кит', '🐋'],
  [16000, 'Легенда рынка', '👑'],
  [25000, 'Орвель', '🪙'],
];

/** The ranks for negative ratings, the mildest first. `from` is the highest rating of the rank. */
export const NEGATIVE_LEVELS: readonly Rank[] = [
  [-1, 'Бумажные руки', '🧻'],
  [-25, 'Хомяк', '🐹'],
  [-75, 'Лудоман', '🎰'],
  [-150, 'Ликвидированный', '🔻'],
  [-300, 'Шиткоинер', '💩'],
  [-600, 'Памп-дампер', '🎭'],
  [-1000, 'Скамер', '🕳️'],
];

export interface RatingLevel {
  /** The number of the rank: 0 to 11 for a rating of zero or more, -1 (the mildest) to -7 for a negative rating. */
  i: number;
  /** The key of the rank's picture, such as "lv3", or "ng2" for a negative rating. */
  key: string;
  name: string;
  icon: string;
  from: number;
  /** The rating at which the next higher rank begins, or null for the highest rank. */
  next: number | null;
  nextName: string | null;
  /** The progress towards the next rank, from 0 to 1. For the highest rank it is 1. */
  part: number;
  neg: boolean;
}

function getPositiveLevel(rating: number): RatingLevel {
  const i = RATING_LEVELS.findLastIndex(([from]) => from <= rating);
  const [from, name, icon] = RATING_LEVELS[i] as Rank;
  const [next = null, nextName = null] = RATING_LEVELS[i + 1] ?? [];
  const part = next === null ? 1 : (rating - from) / (next - from);
  return { i, key: `lv${i}`, name, icon, from, next, nextName, part, neg: false };
}

function getNegativeLevel(rating: number): RatingLevel {
  const index = NEGATIVE_LEVELS.findLastIndex(([from]) => from >= rating);
  const [from, name, icon] = NEGATIVE_LEVELS[index] as Rank;
  const [, nextName] = (NEGATIVE_LEVELS[index - 1] ?? RATING_LEVELS[0]) as Rank;
  const deeper = NEGATIVE_LEVELS[index + 1];
  const [floor, next] = [deeper ? deeper[0] + 1 : 2 * from, from + 1];
  const part = Math.max(0, (rating - floor) / (next - floor));
  return { i: -(index + 1), key: `ng${index + 1}`, name, icon, from, next, nextName, part, neg: true };
}

/** Returns the rank for a rating. A value that can't be read as a number counts as 0. */
export function getRatingLevel(rating: unknown): RatingLevel {
  const whole = Math.round(Number(rating)) || 0;
  return whole < 0 ? getNegativeLevel(whole) : getPositiveLevel(whole);
}

interface HasRating {
  stats?: { rating?: number | null } | null;
  rating?: number | null;
}

/** Returns the rating in the user's own profile or in a public one, or 0 if the profile has none. */
export function getRating(profile: HasRating | null | undefined): number {
  return Number(profile?.stats?.rating ?? profile?.rating) || 0;
}
