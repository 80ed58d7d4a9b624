/**
 * The lightning of the autumn theme: when it strikes during a storm, the forked bolt, and the double flash that lights
 * up the sky.
 */
import { isStormy, type Air } from '../sky/air';
import { addLine, rgba, WHITE, type CanvasContext } from '../stage/canvas';
import { randomBetween, type Random } from '../stage/random';

type Point = readonly [x: number, y: number];

export interface Bolt {
  t0: number;
  main: Point[];
  branches: Point[][];
}

export interface Lightning {
  bolt: Bolt | null;
  /** The moment of the next flash; 0 when there is no storm. */
  next: number;
}

const SHOWN_MS = 750;

/**
 * Returns the points of a random zigzag line. Each of the `rounds` splits every segment in the middle and moves the
 * middle point by a random distance, which is smaller than in the round before. `swing` is the greatest distance of the
 * first round.
 */
function createZigzag(random: Random, from: Point, to: Point, swing: number, rounds: number): Point[] {
  if (rounds === 0) return [from, to];
  const middle: Point = [
    (from[0] + to[0]) / 2 + randomBetween(random, -1, 1) * swing,
    (from[1] + to[1]) / 2 + randomBetween(random, -0.25, 0.25) * swing,
  ];
  const half = (start: Point, end: Point): Point[] => createZigzag(random, start, end, swing / 1.9, rounds - 1);
  return [...half(from, middle), ...half(middle, to).slice(1)];
}

export function createBolt({ random, width, height, sky }: Air, now: number): Bolt {
  const between = (low: number, high: number): number => randomBetween(random, low, high);
  const from: Point = [between(0.15, 0.85) * width, between(-10, Math.max(20, 0.35 * sky))];
  const to: Point = [from[0] + between(-0.22, 0.22) * width, between(0.4, 0.78) * height];
  const main = createZigzag(random, from, to, Math.max(60, 0.12 * height), 7);
  const branches = main
    .slice(2, -6)
    .filter(() => random() < 0.08)
    .map(([x, y]) =>
      createZigzag(random, [x, y], [x + between(-0.18, 0.18) * width, y + between(0.08, 0.22) * height], 40, 5),
    );
  return { t0: now, main, branches };
}

/**
 * Starts a new bolt of lightning when it is due, and removes the old one. Returns whether lightning has struck in this
 * step.
 */
export function stepLightning(lightning: Lightning, air: Air, now: number): boolean {
  if (lightning.bolt && now - lightning.bolt.t0 > SHOWN_MS) lightning.bolt = null;
  if (!isStormy(air) || !air.weatherOn || air.splash) lightning.next = 0;
  else if (!lightning.next) lightning.next = now + randomBetween(air.random, 1500, 4000);
  else if (now >= lightning.next) {
    lightning.bolt = createBolt(air, now);
    lightning.next = now + randomBetween(air.random, 4500, 12_000) / Math.sqrt(air.animationFactor);
    return true;
  }
  return false;
}

export function getFlashBrightness(bolt: Bolt | null, now: number): number {
  if (!bolt) return 0;
  const age = (now - bolt.t0) / 1000;
  if (age < 0.12) return age < 0.07 ? 1 : 0.25;
  return Math.max(0, 0.8 - 1.6 * Math.max(0, age - 0.2));
}

export function drawBolt(pen: CanvasContext, { main, branches }: Bolt, level: number): void {
  if (level < 0.04) return;
  const stroke = (channels: Point[][], width: number, rgb: string, alpha: number): void => {
    pen.beginPath();
    for (const channel of channels) addLine(pen, ...channel.flat());
    pen.lineWidth = width;
    pen.strokeStyle = rgba(rgb, alpha * level);
    pen.stroke();
  };
  pen.lineJoin = pen.lineCap = 'round';
  stroke([main], 10, '190, 170, 255', 0.22);
  stroke([main], 4, '225, 215, 255', 0.5);
  stroke([main], 1.6, WHITE, 1);
  stroke(branches, 1, '235, 228, 255', 0.7);
}
