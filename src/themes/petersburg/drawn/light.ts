/** How the time of day changes the colours of the drawn city. */
import { clamp } from '../../../foundation/helpers';
import { parseHexColour, mixColours, formatColour, type Rgb } from '../../scene/colours';
import type { CanvasContext } from '../../stage/canvas';
import type { DrawnCityInput } from '../drawn-city';

export type HourLight = Pick<DrawnCityInput, 'sky' | 'lit' | 'alt'>;

export const LAMPLIGHT = parseHexColour('#ffd68c');

export const isLampTime = (lit: number): boolean => lit > 0.05;

/** Returns the daylight, from 0 if the sun is at least 4° below the horizon to 1 if it is at least 14° above. */
export const getDaylight = ({ alt }: HourLight): number => clamp((alt + 4) / 18, 0, 1);

/** Returns the colour of silhouettes: a very dark shade of the sky's colour at the horizon. */
export const getSilhouetteColour = ({ sky }: HourLight): Rgb => mixColours(sky[2], '#0a0f1a', 0.82);

/**
 * Returns the colour of a building at this hour: by day its own `colour` with a tint of the sky, at night a very dark
 * shade of it.
 */
export function getFacadeColour(hour: HourLight, colour: string): Rgb {
  return mixColours(mixColours(colour, '#0b0f18', 0.78), mixColours(colour, hour.sky[2], 0.12), getDaylight(hour));
}

export function drawGlow(pen: CanvasContext, x: number, y: number, radius: number, colour: Rgb, alpha: number): void {
  const glow = pen.createRadialGradient(x, y, 0, x, y, radius);
  glow.addColorStop(0, formatColour(colour, alpha));
  glow.addColorStop(1, formatColour(colour, 0));
  pen.fillStyle = glow;
  pen.fillRect(x - radius, y - radius, 2 * radius, 2 * radius);
}
