/** The autumn sun: its glow, slowly turning rays, dust in the light, and beams across the page's panes. */
import type { Air } from '../sky/air';
import {
  fillDisc,
  fillGlow,
  addLine,
  createPicture,
  drawAt,
  rgba,
  drawAsLight,
  drawCentred,
  addColourStops,
  type CanvasContext,
  type CanvasPicture,
} from '../stage/canvas';
import { randomBetween, FULL_TURN, type Random } from '../stage/random';
import { limitToFreeSky } from '../sky/page-outlines';
import { createSurface, type Surface } from '../stage/surfaces';

/**
 * A speck of dust that floats in the sunlight. `x` and `y` go from 0 to 1 across the area in which the dust is drawn.
 */
export interface Mote {
  x: number;
  y: number;
  radius: number;
  speed: number;
  phase: number;
  rate: number;
}

const ACROSS = 0.84;
/** The length of the sun's rays in pixels on the small canvas on which they are painted before they are enlarged. */
const DRAFT_REACH = 320;
const BEAM = { length: 1024, breadth: 256 };
/** The direction of each sunbeam, and a third of the angle that it covers, both in radians. */
const BEAMS = [
  [2.05, 0.05],
  [2.3, 0.035],
  [2.55, 0.06],
  [1.85, 0.03],
] as const;

export function createMotes(random: Random): Mote[] {
  return Array.from({ length: 26 }, () => ({
    x: random(),
    y: random(),
    radius: randomBetween(random, 0.8, 2.2),
    speed: randomBetween(random, 4, 12),
    phase: randomBetween(random, 0, FULL_TURN),
    rate: randomBetween(random, 0.6, 1.6),
  }));
}

export function stepMotes(motes: Mote[], { random, height }: Air, dt: number): void {
  for (const mote of motes) {
    mote.y -= (mote.speed * dt) / height;
    mote.phase += mote.rate * dt;
    if (mote.y < -0.05) Object.assign(mote, { x: random(), y: 1.02 });
  }
}

/**
 * Draws a thin triangle of light from the origin in the direction `angle`. The triangle consists of `coats` faint
 * layers of different widths, so that its edges are soft.
 */
function wedge(pen: CanvasContext, angle: number, half: number, length: number, coats: number): void {
  const corner = (aside: number): number[] => [length * Math.cos(angle + aside), length * Math.sin(angle + aside)];
  pen.globalAlpha = 1 / coats;
  for (let coat = 0; coat < coats; coat++) {
    const spread = (2 * half * (coat + 0.5)) / coats;
    pen.beginPath();
    addLine(pen, 0, 0, ...corner(-spread), ...corner(spread));
    pen.fill();
  }
}

function rayFan(random: Random): CanvasPicture {
  return createPicture(640, 640, (pen) => {
    pen.translate(320, 320);
    for (let ray = 0; ray < 16; ray++) {
      const length = randomBetween(random, 0.72, 1) * 320;
      pen.fillStyle = addColourStops(pen.createRadialGradient(0, 0, 30, 0, 0, length), [
        [0, '255, 214, 140', 0.55],
        [1, '255, 190, 110', 0],
      ]);
      wedge(
        pen,
        (ray / 16) * FULL_TURN + randomBetween(random, -0.08, 0.08),
        randomBetween(random, 0.035, 0.085),
        length,
        10,
      );
    }
  });
}

let fan: CanvasPicture | undefined;
let draft: Surface | undefined;

/**
 * Draws the sun's glow and rays around the point `x`, `y`. `k` is their strength. They are large but soft, so they are
 * painted on a small canvas and enlarged, which is faster.
 */
function drawLight(
  pen: CanvasContext,
  air: Air,
  x: number,
  y: number,
  light: boolean,
  k: number,
  seconds: number,
): void {
  const reach = 0.75 * Math.max(air.width, 520);
  const scale = Math.min(1, DRAFT_REACH / reach);
  const [across, down] = [Math.ceil(scale * air.width), Math.ceil(scale * Math.min(air.height, y + reach))];
  if (draft?.width !== across || draft.height !== down) draft = createSurface(across, down);
  const small = draft.ctx;
  const rays = (fan ??= rayFan(air.random));
  const paint = (): void => {
    fillGlow(small, 0, 0, 4, 0.9 * reach, [
      [0, '255, 214, 130', (light ? 0.55 : 0.42) * k],
      [0.25, '255, 170, 80', 0.16 * k],
      [1, '255, 150, 60', 0],
    ]);
    drawAsLight(small, light, () => {
      drawAt(small, 0, 0, 0.035 * seconds, () => drawCentred(small, rays, 2 * reach, 0.55 * k));
      drawAt(small, 0, 0, -0.035 * seconds, () => drawCentred(small, rays, 1.4 * reach, 0.275 * k));
    });
  };
  draft.clear();
  drawAt(small, scale * x, scale * y, 0, paint, scale, scale);
  pen.drawImage(draft.canvas, 0, 0, across / scale, down / scale);
}

export function drawSun(
  pen: CanvasContext,
  air: Air,
  motes: readonly Mote[],
  light: boolean,
  k: number,
  seconds: number,
): void {
  const { width, height } = air;
  const [x, y] = [limitToFreeSky(air, ACROSS), Math.min(24, 0.2 * air.sky)];
  drawLight(pen, air, x, y, light, k, seconds);
  fillGlow(pen, x, y, 0, 46, [
    [0, '255, 240, 200', 0.9 * k],
    [0.35, '255, 205, 110', 0.6 * k],
    [1, '255, 170, 70', 0],
  ]);
  for (const mote of motes) {
    const bright = (0.25 + 0.35 * Math.sin(mote.phase)) * k;
    if (bright <= 0.02) continue;
    pen.fillStyle = rgba(light ? '200, 140, 40' : '255, 225, 170', bright);
    fillDisc(pen, mote.x * width + 8 * Math.sin(0.7 * mote.phase), 0.7 * mote.y * height, mote.radius);
  }
}

/**
 * Returns the picture of a sunbeam that points to the right. Every sunbeam is drawn with this picture, stretched and
 * turned.
 */
function beamPicture(): CanvasPicture {
  return createPicture(BEAM.length, BEAM.breadth, (pen) => {
    pen.translate(0, BEAM.breadth / 2);
    pen.fillStyle = addColourStops(pen.createLinearGradient(0, 0, BEAM.length, 0), [
      [0, '255, 205, 120', 1],
      [1, '255, 190, 100', 0],
    ]);
    wedge(pen, 0, BEAM.breadth / BEAM.length / 4, BEAM.length, 16);
  });
}

let beam: CanvasPicture | undefined;

export function drawBeams(pen: CanvasContext, air: Air, light: boolean, k: number, seconds: number): void {
  const { width, height, top, animationFactor: pw } = air;
  const length = 1.1 * Math.hypot(width, height);
  const shaft = (beam ??= beamPicture());
  drawAsLight(pen, light, () => {
    // The light is so faint that unsmoothed pixels aren't visible, and smoothing is slow.
    pen.imageSmoothingEnabled = false;
    for (const [at, [aim, half]] of BEAMS.entries()) {
      const angle = aim + 0.03 * Math.sin(0.13 * seconds + at);
      const bright = (0.55 + 0.45 * Math.sin(0.5 * seconds + 1.7 * at)) * k * Math.min(1.3, pw);
      const breadth = 3 * half * length;
      pen.globalAlpha = (light ? 0.16 : 0.12) * bright;
      drawAt(pen, limitToFreeSky(air, ACROSS), top - 30, angle, () =>
        pen.drawImage(shaft, 0, -breadth / 2, length, breadth),
      );
    }
  });
}
