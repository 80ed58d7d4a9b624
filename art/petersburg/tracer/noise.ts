// Random numbers that are the same in every run, and small functions for patterns.

export const clamp = (value: number, low = 0, high = 1): number => (value < low ? low : value > high ? high : value);
export const interpolate = (from: number, to: number, share: number): number => from + (to - from) * share;
export const fraction = (value: number): number => value - Math.floor(value);

/** 0 at `from`, 1 at `to`, with a smooth transition between them. */
export function ease(from: number, to: number, value: number): number {
  const t = clamp((value - from) / (to - from));
  return t * t * (3 - 2 * t);
}

/** Returns a number from 0 to 1 that depends only on two whole numbers. */
export function hash(i: number, j: number): number {
  let h = Math.imul(i, 0x27d4eb2d) ^ Math.imul(j + 0x9e37, 0x165667b1);
  h = Math.imul(h ^ (h >>> 15), 0x85ebca6b);
  h = Math.imul(h ^ (h >>> 13), 0xc2b2ae35);
  return (h >>> 8) / 0x1000000;
}

/** Smooth noise between −1 and 1, which changes about once per unit. */
export function noise(x: number, y: number): number {
  const i = Math.floor(x);
  const j = Math.floor(y);
  const u = ease(0, 1, x - i);
  const v = ease(0, 1, y - j);
  return (
    2 * interpolate(interpolate(hash(i, j), hash(i + 1, j), u), interpolate(hash(i, j + 1), hash(i + 1, j + 1), u), v) -
    1
  );
}

/** Noise with finer noise in it. */
export function clouds(x: number, y: number, octaves = 3): number {
  let sum = 0;
  for (let i = 0, size = 1, weight = 0.6; i < octaves; i++, size *= 2.13, weight *= 0.55)
    sum += weight * noise(x * size + 17.3 * i, y * size + 5.7 * i);
  return sum;
}

export class Dice {
  private throws = 0;
  constructor(private readonly seed: number) {}

  between(low: number, high: number): number {
    return interpolate(low, high, hash(this.seed, this.throws++));
  }

  chance(share: number): boolean {
    return this.between(0, 1) < share;
  }

  pick<T>(choices: readonly T[]): T {
    return choices[Math.floor(this.between(0, choices.length))];
  }
}
