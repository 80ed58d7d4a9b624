/** The autumn sun: its glow, a slowly turning fan of rays, dust in its light, and beams that reach over the panes. */
import type { Air } from '../sky/air';
import { disc, glow, line, picture, placed, rgba, shining, stamp, stopped, type Pen, type Picture } from '../sky/brush';
import { between, TURN, type Random } from '../sky/chance';

/** Its place is a share of the window. */
export interface Mote {
  x: number;
  y: number;
  radius: number;
  speed: number;
  phase: number;
  rate: number;
}

const ACROSS = 0.84;
/** Where each beam points, and half its width. */
const BEAMS = [
  [2.05, 0.05],
  [2.3, 0.035],
  [2.55, 0.06],
  [1.85, 0.03],
] as const;

export function makeMotes(random: Random): Mote[] {
  return Array.from({ length: 26 }, () => ({
    x: random(),
    y: random(),
    radius: between(random, 0.8, 2.2),
    speed: between(random, 4, 12),
    phase: between(random, 0, TURN),
    rate: between(random, 0.6, 1.6),
  }));
}

export function stepMotes(motes: Mote[], { random, height }: Air, dt: number): void {
  for (const mote of motes) {
    mote.y -= (mote.speed * dt) / height;
    mote.phase += mote.rate * dt;
    if (mote.y < -0.05) Object.assign(mote, { x: random(), y: 1.02 });
  }
}

/** A thin triangle of light from the origin. */
function wedge(pen: Pen, angle: number, half: number, length: number): void {
  const corner = (side: number): number[] => [Math.cos(angle + side * half), Math.sin(angle + side * half)];
  pen.beginPath();
  line(pen, 0, 0, ...[...corner(-1), ...corner(1)].map((share) => share * length));
  pen.fill();
}

function rayFan(random: Random): Picture {
  return picture(640, 640, (pen) => {
    pen.translate(320, 320);
    for (let ray = 0; ray < 16; ray++) {
      const length = between(random, 0.72, 1) * 320;
      pen.fillStyle = stopped(pen.createRadialGradient(0, 0, 30, 0, 0, length), [
        [0, '255, 214, 140', 0.55],
        [1, '255, 190, 110', 0],
      ]);
      wedge(pen, (ray / 16) * TURN + between(random, -0.08, 0.08), between(random, 0.035, 0.085), length);
    }
  });
}

let fan: Picture | undefined;

export function drawSun(pen: Pen, air: Air, motes: readonly Mote[], light: boolean, k: number, seconds: number): void {
  const { width, height } = air;
  const [x, y, reach] = [ACROSS * width, Math.min(24, 0.2 * air.sky), 0.75 * Math.max(width, 520)];
  glow(pen, x, y, 4, 0.9 * reach, [
    [0, '255, 214, 130', (light ? 0.55 : 0.42) * k],
    [0.25, '255, 170, 80', 0.16 * k],
    [1, '255, 150, 60', 0],
  ]);
  const rays = (fan ??= rayFan(air.random));
  const alpha = (light ? 0.5 : 0.75) * k;
  shining(pen, light, () => {
    placed(pen, x, y, 0.035 * seconds, () => stamp(pen, rays, 2 * reach, alpha));
    placed(pen, x, y, -0.035 * seconds, () => stamp(pen, rays, 1.4 * reach, alpha / 2));
  });
  glow(pen, x, y, 0, 46, [
    [0, '255, 240, 200', 0.9 * k],
    [0.35, '255, 205, 110', 0.6 * k],
    [1, '255, 170, 70', 0],
  ]);
  for (const mote of motes) {
    const bright = (0.25 + 0.35 * Math.sin(mote.phase)) * k;
    if (bright <= 0.02) continue;
    pen.fillStyle = rgba(light ? '200, 140, 40' : '255, 225, 170', bright);
    disc(pen, mote.x * width + 8 * Math.sin(0.7 * mote.phase), 0.7 * mote.y * height, mote.radius);
  }
}

export function drawBeams(pen: Pen, { width, height, pw }: Air, light: boolean, k: number, seconds: number): void {
  const length = 1.1 * Math.hypot(width, height);
  shining(pen, light, () => {
    pen.translate(ACROSS * width, -30);
    for (const [at, [aim, half]] of BEAMS.entries()) {
      const angle = aim + 0.03 * Math.sin(0.13 * seconds + at);
      const bright = (0.55 + 0.45 * Math.sin(0.5 * seconds + 1.7 * at)) * k * Math.min(1.3, pw);
      pen.fillStyle = stopped(pen.createLinearGradient(0, 0, length * Math.cos(angle), length * Math.sin(angle)), [
        [0, '255, 205, 120', (light ? 0.16 : 0.12) * bright],
        [1, '255, 190, 100', 0],
      ]);
      wedge(pen, angle, half, length);
    }
  });
}
