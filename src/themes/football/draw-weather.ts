/**
 * Draws rain and lightning over the stadium, and the red edge that the window has while the portfolio falls sharply.
 */
import { clamp } from '../../foundation/helpers';
import { type BoltKind, drawBolt } from '../scene/bolt';
import { addLine, type CanvasContext, rgba, addColourStops } from '../stage/canvas';
import { FULL_TURN } from '../stage/random';
import { createSurface } from '../stage/surfaces';
import { type Camera, projectPoint } from './camera';
import { fillStadium } from './stadium/bake';
import { type Downpour, SPLASH_LIFE, type StadiumWeather } from './weather';

const BOLT: BoltKind = { swing: 26, reach: 20, branchSeed: 7, halo: 0.25, core: 2.2 };
const ALARM = '255, 30, 50';
export const MAX_EDGE_OPACITY = 0.5;

/**
 * Returns the opacity of the window's red edge, which pulses slowly and is stronger while the referee shows a red card.
 * `t` is in seconds.
 */
export const getRedEdgeOpacity = (t: number, cardGlow: number, power: number): number =>
  Math.min(MAX_EDGE_OPACITY, (0.2 + 0.08 * Math.sin(2.1 * t) + 0.3 * cardGlow) * clamp(power, 0.6, 1.3));

/**
 * Creates the red edge that the window has while the portfolio falls sharply. The edge is painted once for each window
 * size, because painting such a large gradient would take longer than the rest of a frame.
 */
export function createRedEdge() {
  const surface = createSurface(0, 0);

  function draw(pen: CanvasContext, { width, height }: Camera, opacity: number): void {
    if (surface.width !== width || surface.height !== height) {
      surface.resize(width, height);
      const [x, y] = [width / 2, 0.42 * height];
      const ring = surface.ctx.createRadialGradient(
        x,
        y,
        0.24 * Math.min(width, height),
        x,
        y,
        0.7 * Math.max(width, height),
      );
      surface.ctx.fillStyle = addColourStops(ring, [
        [0, ALARM, 0],
        [1, ALARM, 1],
      ]);
      surface.ctx.fillRect(0, 0, width, height);
    }
    pen.globalAlpha = opacity;
    pen.drawImage(surface.canvas, 0, 0, width, height);
    pen.globalAlpha = 1;
  }

  return { draw, free: () => surface.resize(0, 0) };
}

export function drawSplashes(pen: CanvasContext, { splashes }: Downpour): void {
  pen.lineWidth = 0.8;
  pen.strokeStyle = rgba('220, 232, 248', 0.55);
  for (const { x, y, perMetre, age } of splashes) {
    const radius = (0.12 + (0.35 * age) / SPLASH_LIFE) * perMetre;
    pen.beginPath();
    pen.ellipse(x, y, radius, 0.28 * radius, 0, 0, FULL_TURN);
    pen.stroke();
  }
}

export function drawRain(pen: CanvasContext, { drops }: Downpour, { rain, storm }: StadiumWeather): void {
  const slant = 0.1 + 0.15 * storm;
  // A line of one pixel is drawn many times faster than a wider one.
  pen.lineWidth = 1;
  pen.strokeStyle = rgba('215, 228, 245', 0.38 + 0.25 * rain);
  pen.beginPath();
  for (const { x, y, length } of drops) if (y > 0) addLine(pen, x, y, x - length * slant, y - length);
  pen.stroke();
}

export function drawLightning(pen: CanvasContext, camera: Camera, { flash, flicker, struckAt }: Downpour): void {
  if (flicker > 0.02) fillStadium(pen, camera, rgba('0, 0, 8', 0.35 * flicker));
  if (flash > 0.01) fillStadium(pen, camera, rgba('220, 230, 255', 0.42 * flash));
  if (flash <= 0.45) return;
  const end = Math.max(40, projectPoint(camera, [0, 30, -30])[1] + 30);
  drawBolt(pen, BOLT, { seed: Math.floor(struckAt), width: camera.width, end, flash });
}
