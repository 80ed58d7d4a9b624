/** The stickers beside users' names and the highlights around their photos. */
import { RATING_LEVELS } from './ranks';

/**
 * The keys of the sticker beside a user's name (`badge`) and of the highlight around the photo (`glow`). Null stands
 * for none, and unknown keys are ignored.
 */
export interface ProfileLook {
  badge?: string | null;
  glow?: string | null;
}

export type Badge = readonly [key: string, emoji: string, name: string, ofRank?: 1];
export type Glow = readonly [key: string, first: string, second: string, name: string, special?: 1];

/**
 * The stickers that users can show beside their names. Those that require a rank are at the end, in the order of
 * `RATING_LEVELS`.
 */
export const BADGES: readonly Badge[] = [
  ['diamond', '💎', 'Бриллиант'],
  ['crown', '👑', 'Корона'],
  ['rocket', '🚀', 'Ракета'],
  ['fire', '🔥', 'Огонь'],
  ['star', '⭐', 'Звезда'],
  ['bolt', '⚡', 'Молния'],
  ['bull', '🐂', 'Бык'],
  ['bear', '🐻', 'Медведь'],
  ['moon', '🌙', 'Луна'],
  ['clover', '🍀', 'Клевер'],
  ['target', '🎯', 'Цель'],
  ['whale', '🐋', 'Кит'],
  ['owl', '🦉', 'Сова'],
  ['trophy', '🏆', 'Кубок'],
  ['chart', '📈', 'График'],
  ['coin', '🪙', 'Монета'],
  ['moneybag', '💰', 'Мешок с деньгами'],
  ['hourglass', '⏳', 'Песочные часы'],
  ['anchor', '⚓', 'Якорь'],
  ['shield', '🛡️', 'Щит'],
  ['key', '🔑', 'Ключ'],
  ['heart', '❤️', 'Сердце'],
  ['sprout', '🌱', 'Росток', 1],
  ['bubbles', '🫧', 'Пузыри', 1],
  ['wave', '🌊', 'Волна', 1],
  ['candles', '📊', 'Японские свечи', 1],
  ['radar', '📡', 'Радар', 1],
  ['crystal', '🔮', 'Кристалл', 1],
  ['comet', '☄️', 'Комета', 1],
  ['ufo', '🛸', 'НЛО', 1],
  ['planet', '🪐', 'Планета', 1],
  ['blackhole', '🕳️', 'Чёрная дыра', 1],
  ['fireworks', '🎆', 'Салют', 1],
  ['matrix', '🟩', 'Матрица', 1],
];

/**
 * The highlights that users can show around their photos. Those marked as `special` are only available with the sticker
 * of a rank.
 */
export const GLOWS: readonly Glow[] = [
  ['gold', '#FFD25A', '#FF9F1C', 'Золото'],
  ['violet', '#B98CFF', '#E056FD', 'Аметист'],
  ['cyan', '#5EE7FF', '#3B82F6', 'Лазурь'],
  ['emerald', '#6CF5BC', '#10B981', 'Изумруд'],
  ['rose', '#FF9AAE', '#F43F5E', 'Роза'],
  ['flame', '#FFB067', '#F72585', 'Пламя'],
  ['ice', '#E3FAFF', '#8FB3FF', 'Лёд'],
  ['sunset', '#FFC371', '#FF5F6D', 'Закат'],
  ['ocean', '#6EE7F9', '#2563EB', 'Океан'],
  ['lime', '#E2FF6B', '#16A34A', 'Лайм'],
  ['silver', '#F8FAFC', '#94A3B8', 'Серебро'],
  ['ruby', '#FF8FA3', '#BE123C', 'Рубин'],
  ['mint', '#B9FBE0', '#0D9488', 'Мята'],
  ['sakura', '#FFE1EF', '#EC4899', 'Сакура'],
  ['aurora', '#7CFFCB', '#7B61FF', 'Северное сияние', 1],
  ['neon', '#00F0FF', '#FF00E5', 'Неон', 1],
  ['prism', '#FFE66D', '#4CC9F0', 'Призма', 1],
  ['nebula', '#C77DFF', '#FF5D8F', 'Туманность', 1],
];

const RANK_STICKERS: readonly unknown[] = BADGES.filter((badge) => badge[3]).map(([key]) => key);

/** Returns the sticker with this key, or null for an unknown key. */
export function findBadge(key: unknown): Badge | null {
  return BADGES.find((badge) => badge[0] === key) ?? null;
}

/** Returns the highlight with this key, or null for an unknown key. */
export function findGlow(key: unknown): Glow | null {
  return GLOWS.find((glow) => glow[0] === key) ?? null;
}

/** The index in `RATING_LEVELS` of the rank to which a sticker belongs, or -1 for other stickers. */
export function getRankIndexOfSticker(key: unknown): number {
  return RANK_STICKERS.indexOf(key);
}

/** Whether this is the key of a rank's sticker, which can only be chosen from a certain rating on. */
export function isRankSticker(key: unknown): boolean {
  return getRankIndexOfSticker(key) >= 0;
}

/** The rating from which the sticker of a rank can be chosen. Null for other stickers. */
export function getRatingRequiredForSticker(key: unknown): number | null {
  return RATING_LEVELS[getRankIndexOfSticker(key)]?.[0] ?? null;
}

export function isProfileGlowAllowed({ badge, glow }: ProfileLook): boolean {
  return !findGlow(glow)?.[4] || isRankSticker(badge);
}
