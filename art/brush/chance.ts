/** Random numbers from a seed: the same seed always gives the same picture. */
export interface Chance {
  (): number;
  between(low: number, high: number): number;
  pick<Item>(items: readonly Item[]): Item;
}

export function createChance(seed: number): Chance {
  let state = seed >>> 0;
  const next = (): number => (state = (state * 1664525 + 1013904223) >>> 0) / 2 ** 32;
  return Object.assign(next, {
    between: (low: number, high: number) => low + next() * (high - low),
    pick: <Item>(items: readonly Item[]) => items[Math.floor(next() * items.length)] as Item,
  });
}

function scatter(x: number, y: number): number {
  let bits = Math.imul(x, 374761393) + Math.imul(y, 668265263);
  bits = Math.imul(bits ^ (bits >>> 13), 1274126177);
  return ((bits ^ (bits >>> 16)) >>> 0) / 2 ** 32;
}

/**
 * Smooth noise between 0 and 1, in which light and dark change about once per unit. It repeats after `period` units.
 */
export function noise(x: number, y: number, period = 4096): number {
  const [left, top] = [Math.floor(x), Math.floor(y)];
  const across = (x - left) ** 2 * (3 - 2 * (x - left));
  const down = (y - top) ** 2 * (3 - 2 * (y - top));
  const row = (at: number): number =>
    scatter(left % period, at % period) * (1 - across) + scatter((left + 1) % period, at % period) * across;
  return row(top) * (1 - down) + row(top + 1) * down;
}

/** Noise with finer noise in it, which looks like clouds. */
export const getCloudNoise = (x: number, y: number): number =>
  (8 * noise(x, y) + 4 * noise(2 * x + 7, 2 * y) + 2 * noise(4 * x, 4 * y + 3) + noise(8 * x, 8 * y)) / 15;

export const repeat = <Item>(count: number, make: (at: number) => Item): Item[] =>
  Array.from({ length: count }, (_, at) => make(at));
