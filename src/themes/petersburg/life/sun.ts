/** Draws the sun in the moods "sun" and "gold". At night the moon replaces the sun. */
import { clamp } from '../../../foundation/helpers';
import { fillDisc, fillGlow, type CanvasContext, rgba, drawAsLight, addColourStops } from '../../stage/canvas';
import type { CityFrame, CityScene } from '../scene';
import { getNightDarkness } from '../sky';
import { hasWater, isRiverView } from '../walls';
import { fillPolygon } from './strokes';

const FAINTEST = 0.03;
export const MOONLIGHT = '196, 212, 240';
/** The moon's dark areas: the x and y of each from the moon's centre, and its radius, in pixels. */
const SEAS = [
  [-4, -4, 4.5],
  [3, -5, 3],
  [4, 3, 3.5],
  [-5, 4, 2.5],
] as const;

/** Returns how far the moon replaces the sun, from 0 by day and in a white night to 1 in a dark night. */
export const getMoonlight = ({ alt, white }: CityScene): number => (white ? 0 : getNightDarkness(alt));

function sunAt({ wall, width, horizon, solar, alt, drawn }: CityScene): [x: number, y: number] {
  if (wall === 'yard') return [0.62 * width, drawn ? 0.35 * horizon : Math.max(18, 0.42 * horizon)];
  const sunk = clamp((12 - Math.max(0, alt)) / 14, 0, 1);
  return [width * clamp(0.18 + ((solar - 6) / 14) * 0.7, 0.12, 0.88), horizon * (0.18 + 0.5 * sunk)];
}

function paintMoon(pen: CanvasContext, x: number, y: number, shine: number): void {
  fillGlow(pen, x, y, 0, 210, [
    [0, MOONLIGHT, 0.3 * shine],
    [0.25, MOONLIGHT, 0.1 * shine],
    [1, MOONLIGHT, 0],
  ]);
  fillGlow(pen, x, y, 0, 15, [
    [0, '250, 247, 236', shine],
    [0.9, '232, 232, 226', shine],
    [1, '232, 232, 226', 0],
  ]);
  pen.fillStyle = rgba('150, 158, 176', 0.3 * shine);
  for (const [aside, down, radius] of SEAS) fillDisc(pen, x + aside, y + down, radius);
}

/**
 * Returns the moon's position in the window, in free sky above the roofs. In a narrow window the moon is on the left,
 * except in the courtyard, because the mood's label is on the right.
 */
export function getMoonPosition(scene: CityScene): [x: number, y: number] {
  const { wall, width, horizon } = scene;
  if (wall === 'yard') return sunAt(scene);
  if (width < 600) return [0.27 * width, (isRiverView(wall) ? 0.76 : 0.3) * horizon];
  return [0.75 * width, (wall === 'neva' ? 0.76 : wall === 'bridge' ? 0.5 : 0.2) * horizon];
}

/**
 * Paints the sun's glow, or the moon at night, on the scene's still background. The glow fills the window, and painting
 * it in every frame would be too slow.
 */
export function paintSun(scene: CityScene): void {
  const { back, width, height, weather } = scene;
  const { sun } = weather;
  if (sun <= FAINTEST) return;
  const [x, y] = sunAt(scene);
  const moon = getMoonlight(scene);
  const day = sun * (1 - moon);
  fillGlow(back.ctx, x, y, 0, 0.7 * Math.max(width, height), [
    [0, '255, 226, 150', 0.5 * day],
    [0.2, '255, 190, 110', 0.16 * day],
    [1, '255, 170, 90', 0],
  ]);
  fillGlow(back.ctx, x, y, 0, 34, [
    [0, '255, 246, 214', 0.95 * day],
    [0.45, '255, 214, 120', 0.6 * day],
    [1, '255, 180, 80', 0],
  ]);
  if (moon > 0) paintMoon(back.ctx, ...getMoonPosition(scene), moon * sun);
}

/**
 * Draws the sun's rays, which fade out towards night. In views with water they are short, because long ones would look
 * like searchlights.
 */
export function drawRays({ pen, scene, cur, t }: CityFrame): void {
  const sun = cur.sun * (1 - getMoonlight(scene));
  if (sun <= FAINTEST || scene.weather.sun <= FAINTEST) return;
  const [x, y] = sunAt(scene);
  const { wall, width, height, horizon } = scene;
  const length = Math.hypot(width, height);
  const shore = horizon + 0.25 * (height - horizon);
  const toward = (angle: number): [number, number] => [x + length * Math.cos(angle), y + length * Math.sin(angle)];
  drawAsLight(pen, scene.light, () => {
    for (let beam = 0; beam < 6; beam++) {
      const angle = 0.55 * Math.PI + 0.16 * beam + 0.02 * Math.sin(0.12 * t + beam);
      const half = 0.025 + 0.012 * Math.sin(2.3 * beam);
      const end = hasWater(wall) ? ([x, shore] as const) : toward(angle);
      const light = addColourStops(pen.createLinearGradient(x, y, ...end), [
        [0, '255, 215, 140', 0.13 * sun * (0.6 + 0.4 * Math.sin(0.4 * t + beam))],
        [1, '255, 200, 120', 0],
      ]);
      fillPolygon(pen, light, x, y, ...toward(angle - half), ...toward(angle + half));
    }
  });
}
