/** How the time of day changes the colours of the drawn city. */
import { clamp } from '../../../foundation/helpers';
import { hex, mix, rgb, type Rgb } from '../../scene/colours';
import type { Pen } from '../../stage/brush';
import type { Setting } from '../seam';

export type Hour = Pick<Setting, 'sky' | 'lit' | 'alt'>;

export const LAMPLIGHT = hex('#ffd68c');

export const lampsOn = (lit: number): boolean => lit > 0.05;

/** How bright the day is: 0 when the sun is 4° below the horizon, 1 when it is 14° above. */
export const dayK = ({ alt }: Hour): number => clamp((alt + 4) / 18, 0, 1);

/** The colour of silhouettes: dark against a sunset, grey under clouds. */
export const inkOf = ({ sky }: Hour): Rgb => mix(sky[2], '#0a0f1a', 0.82);

/** The colour of a building: its own by day, tinted by the sky, and a dark blue at night. */
export function facade(hour: Hour, colour: string): Rgb {
  return mix(mix(colour, '#0b0f18', 0.78), mix(colour, hour.sky[2], 0.12), dayK(hour));
}

export function glowAt(pen: Pen, x: number, y: number, radius: number, colour: Rgb, alpha: number): void {
  const glow = pen.createRadialGradient(x, y, 0, x, y, radius);
  glow.addColorStop(0, rgb(colour, alpha));
  glow.addColorStop(1, rgb(colour, 0));
  pen.fillStyle = glow;
  pen.fillRect(x - radius, y - radius, 2 * radius, 2 * radius);
}
