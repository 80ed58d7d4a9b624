// What things are made of. Colours are linear light, not sRGB.
export type Rgb = readonly [number, number, number];

export function rgb(hex: string, times = 1): Rgb {
  const part = (at: number) => (parseInt(hex.slice(at, at + 2), 16) / 255) ** 2.2 * times;
  return [part(1), part(3), part(5)];
}

export interface Material {
  colour: Rgb;
  /** Changes the surface's colour and gloss from place to place. */
  pattern?: (surface: Surface) => void;
  /** How much of the sky the material reflects, tinted by its own colour, like gold or enamel. */
  shine?: number;
  /** The light that it gives at night. */
  glow?: Rgb;
  /** How much horizontal ground reflects the city after rain. Above 1 it is a puddle, which never dries. */
  wet?: number;
  water?: boolean;
}

/** The place that a ray has hit. One object is reused for all rays, because there are a billion of them. */
export class Surface {
  x = 0.5;
  y = 0.5;
  z = 0.5;
  nx = 0.5;
  ny = 0.5;
  nz = 0.5;
  /** The position on a rectangle, from 0 to 1 across and up. */
  u = 0.5;
  v = 0.5;
  r = 0.5;
  g = 0.5;
  b = 0.5;
  shine = 0.5;
  /** The share of the material's glow that is visible here. */
  glow = 0.5;
  wet = 0.5;
  material: Material = { colour: [0, 0, 0] };

  /** Metres along a wall, for a wall in any direction. */
  get along(): number {
    return Math.abs(this.nz) > Math.abs(this.nx) ? this.x : this.z;
  }

  /** The red (0), green (1) or blue (2) part of the colour. */
  part(index: number): number {
    return index === 0 ? this.r : index === 1 ? this.g : this.b;
  }

  shade(times: number): void {
    this.r *= times;
    this.g *= times;
    this.b *= times;
  }

  tint(colour: Rgb, share = 1): void {
    this.r += (colour[0] - this.r) * share;
    this.g += (colour[1] - this.g) * share;
    this.b += (colour[2] - this.b) * share;
  }
}
