/** Weather, clouds, birds and the sun of the card's scenes. */
import { hexA } from '../../../foundation/pictures/colors';
import { placed } from '../../stage/brush';
import { TURN } from '../../stage/chance';
import {
  apart,
  disc,
  fade,
  fill,
  glow,
  grad,
  HERO,
  type Point,
  type Random,
  shining,
  stroke,
  type Surface,
  through,
  W,
  withStops,
} from '../brush';

export interface Rain {
  count: number;
  length: number;
  /** How far a streak goes to the left for each unit that it goes down. */
  slant: number;
  color: string;
  width: number;
  /** The height at which the topmost streaks begin; the lowest begin at the scene's lower edge. */
  from: number;
}

export function rain(g: Surface, rnd: Random, { count, length, slant, color, width, from }: Rain): void {
  apart(g, () => {
    g.lineCap = 'round';
    g.beginPath();
    for (let i = 0; i < count; i++) {
      const [x, y, long] = [rnd(-20, W + length * slant + 20), rnd(from, HERO), length * rnd(0.6, 1.2)];
      g.moveTo(x, y);
      g.lineTo(x - slant * long, y + long);
    }
    stroke(g, color, width);
  });
}

export function cloud(g: Surface, x: number, y: number, w: number, h: number, top: string, bottom: string): void {
  g.beginPath();
  for (let i = 0; i < 6; i++) {
    const along = (i + 0.5) / 6;
    const r = h * (0.42 + 0.58 * Math.sin(Math.PI * along)) * (i % 2 ? 0.86 : 1);
    const [cx, cy] = [x - w / 2 + w * along, y - 0.25 * r];
    g.moveTo(cx + r, cy);
    g.arc(cx, cy, r, 0, TURN);
  }
  g.moveTo(x + w / 2, y + 0.05 * h);
  g.ellipse(x, y + 0.05 * h, w / 2, 0.32 * h, 0, 0, TURN);
  fill(g, grad(g, 0, y - h, 0, y + 0.5 * h, fade(top, bottom)));
}

export function sun(g: Surface, x: number, y: number, r: number, core: string, halo: string): void {
  glow(g, x, y, 6 * r, halo, 0.55);
  for (let ray = 0; ray < 16; ray++) {
    const [reach, half] = ray % 2 ? [4.4 * r, 0.22 * r] : [3.4 * r, 0.32 * r];
    placed(g, x, y, (ray * TURN) / 16, () => {
      through(g, [
        [-0.12 * r, -1.25 * r],
        [-half, -reach],
        [half, -reach],
        [0.12 * r, -1.25 * r],
      ]);
      fill(g, withStops(g.createRadialGradient(0, 0, r, 0, 0, 4.6 * r), fade(hexA('#fff', 0.2), hexA('#fff', 0))));
    });
  }
  const ball = g.createRadialGradient(x - 0.3 * r, y - 0.3 * r, 0.1 * r, x, y, r);
  disc(g, withStops(ball, fade('#FFFFF4', hexA(core, 0.92), [0.55, core])), x, y, r);
}

export function birds(g: Surface, rnd: Random, count: number, [left, top]: Point, [w, h]: Point, color: string): void {
  apart(g, () => {
    g.lineCap = 'round';
    g.beginPath();
    for (let i = 0; i < count; i++) {
      const [x, y, s] = [rnd(left, left + w), rnd(top, top + h), rnd(5, 10)];
      g.moveTo(x - s, y - 0.35 * s);
      g.quadraticCurveTo(x - 0.45 * s, y - 0.6 * s, x, y);
      g.quadraticCurveTo(x + 0.45 * s, y - 0.6 * s, x + s, y - 0.35 * s);
    }
    stroke(g, color, 2);
  });
}

function zigzag([x, y]: Point, steps: number, down: number, sideways: () => number): Point[] {
  let at = x;
  return Array.from({ length: steps + 1 }, (_, step) => [step ? (at += sideways()) : at, y + step * down]);
}

export function bolt(g: Surface, rnd: Random, x: number, y: number, length: number): void {
  const trunk = zigzag([x, y], 9, length / 9, () => rnd(-19, 19));
  const branch = zigzag(trunk[4] ?? [x, y], 4, length / 12, () => rnd(14, 30));
  const pass = (blur: number, color: string, width: number, branchWidth: number): void =>
    shining(g, '#B8C8FF', blur, () => {
      g.lineCap = g.lineJoin = 'round';
      through(g, trunk);
      stroke(g, color, width);
      through(g, branch);
      stroke(g, color, branchWidth);
    });
  pass(26, hexA('#DCE4FF', 0.9), 5, 2.6);
  pass(8, '#fff', 2, 1.2);
}

/** Round flakes; with `slant`, the streaks of a snowstorm. */
export function snowFlakes(g: Surface, rnd: Random, count: number, slant = 0): void {
  for (let i = 0; i < count; i++) {
    const x = rnd(0, W);
    const y = rnd(0, HERO);
    const r = rnd(0.8, 3.2);
    const alpha = rnd(0.45, 0.95);
    if (slant) {
      through(g, [
        [x, y],
        [x - 6 * r * slant, y - 3 * r],
      ]);
      stroke(g, hexA('#F2F8FF', alpha), 0.8 * r);
    } else disc(g, hexA('#fff', alpha), x, y, r);
  }
}
