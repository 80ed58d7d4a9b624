// The lamps at night. There are thousands, so the map is divided into squares, each with a list of the lamps that reach
// it.
import type { Rgb, Surface } from './material';

export interface Lamp {
  x: number;
  y: number;
  z: number;
  colour: Rgb;
  size: number;
}

const SQUARE = 5;
/** A lamp's light ends at this multiple of its size. */
const REACH = 2.6;

const squareOf = (metres: number) => Math.floor(metres / SQUARE);
const keyOf = (i: number, j: number) => i * 4096 + j;

export class Lamplight {
  /** The light that the last surface would get if nothing threw a shadow. */
  readonly sum = new Float64Array(3);
  private readonly squares = new Map<number, Lamp[]>();

  constructor(lamps: readonly Lamp[]) {
    for (const lamp of lamps) {
      const reach = lamp.size * REACH;
      for (let i = squareOf(lamp.x - reach); i <= squareOf(lamp.x + reach); i++)
        for (let j = squareOf(lamp.z - reach); j <= squareOf(lamp.z + reach); j++) {
          const listed = this.squares.get(keyOf(i, j));
          if (listed) listed.push(lamp);
          else this.squares.set(keyOf(i, j), [lamp]);
        }
    }
  }

  /**
   * Adds up the light on a surface. Also picks one lamp at random, by `lot` from 0 to 1; only its shadow is computed,
   * in place of all others.
   */
  fallOn(surface: Surface, lot: number): Lamp | undefined {
    const { sum } = this;
    sum[0] = sum[1] = sum[2] = 0;
    const near = this.squares.get(keyOf(squareOf(surface.x), squareOf(surface.z)));
    if (!near) return undefined;
    let drawn: Lamp | undefined;
    let total = 0;
    for (const lamp of near) {
      const dx = lamp.x - surface.x;
      const dy = lamp.y - surface.y;
      const dz = lamp.z - surface.z;
      const squared = dx * dx + dy * dy + dz * dz;
      const far = squared / (lamp.size * lamp.size);
      const fade = 1 - far / (REACH * REACH);
      if (fade <= 0) continue;
      const facing = dx * surface.nx + dy * surface.ny + dz * surface.nz;
      if (facing <= 0) continue;
      const strength = ((facing / Math.sqrt(squared)) * fade * fade * 0.85) / (0.25 + far);
      sum[0] += lamp.colour[0] * strength;
      sum[1] += lamp.colour[1] * strength;
      sum[2] += lamp.colour[2] * strength;
      const weight = strength * lamp.colour[1];
      const share = weight / (total += weight);
      if (lot < share) drawn = lamp;
      lot = lot < share ? lot / share : (lot - share) / (1 - share);
    }
    return drawn;
  }
}
