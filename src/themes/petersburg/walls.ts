/**
 * The six wallpapers, and which page shows which one. The names are Russian phrases, which are translated when they are
 * shown.
 */
import type { Wall } from './pictures';

export const WALLS: readonly (readonly [id: Wall, name: string])[] = [
  ['neva', 'Набережная'],
  ['bridge', 'Мосты'],
  ['palace', 'Дворцовая площадь'],
  ['spas', 'Спас на Крови'],
  ['nevsky', 'Невский проспект'],
  ['yard', 'Двор-колодец'],
];

export const TAB_WALLS: Readonly<Record<string, Wall>> = {
  overview: 'neva',
  portfolio: 'palace',
  assets: 'bridge',
  operations: 'nevsky',
  analytics: 'spas',
  voice: 'yard',
  settings: 'neva',
  themes: 'neva',
  'set-look': 'neva',
  'set-money': 'neva',
  'set-quotes': 'neva',
  'set-portfolio': 'neva',
  'set-about': 'neva',
};

const BY_VIEW = new Map(Object.entries(TAB_WALLS));

/** Returns the wallpaper with the stored name, or the default one if there is no such wallpaper. */
export const parseWall = (name: string): Wall => WALLS.find(([id]) => id === name)?.[0] ?? 'neva';

export function getPageWall(view: string, { wall, perTab }: { wall: string; perTab: boolean }): Wall {
  return (perTab ? BY_VIEW.get(view) : undefined) ?? parseWall(wall);
}

/** Returns whether the wallpaper shows the wide river, with ships, burning torches and the noon gun. */
export const isRiverView = (wall: Wall): boolean => wall === 'neva' || wall === 'bridge';
export const hasWater = (wall: Wall): boolean => isRiverView(wall) || wall === 'spas';
