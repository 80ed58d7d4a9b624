/** Draws the sun, clouds, birds, rain, snow and lightning in the scenes of the trade card. */
import { addAlpha } from '../../../foundation/pictures/colors';
import { drawAt } from '../../stage/canvas';
import { FULL_TURN } from '../../stage/random';
import {
  withSavedState,
  fillDisc,
  createFadeStops,
  fillPath,
  drawSoftGlow,
  createGradientWithStops,
  SCENE_HEIGHT,
  type Point,
  type Random,
  drawWithGlow,
  strokePath,
  type CardContext,
  tracePolyline,
  CARD_WIDTH,
  addColorStops,
} from '../canvas';

export interface Rain {
  count: number;
  /**
   * The average scale of a streak; each one is between 0.6 and 1.2 times as long.
   */
  length: number;
  /** How far a streak goes to the left for each unit that it goes down. */
  slant: number;
  color: string;
  width: number;
  /** The smallest y at which a streak begins. The greatest is the lower edge of the scene. */
  from: number;
}

export function drawRain(
  context: CardContext,
  random: Random,
  { count, length, slant, color, width, from }: Rain,
): void {
  withSavedState(context, () => {
    context.lineCap = 'round';
    // All streaks form one path with one stroke, so a translucent colour doesn't become denser
    // where they cross.
    context.beginPath();
    for (let i = 0; i < count; i++) {
      // Streaks run to the left, so they may start beyond the right edge; otherwise the lower
      // right corner would stay dry. A length of 40 and a slant of 0.5 allow x up to 760.
      const [x, y, long] = [
        random(-20, CARD_WIDTH + length * slant + 20),
        random(from, SCENE_HEIGHT),
        length * random(0.6, 1.2),
      ];
      context.moveTo(x, y);
      context.lineTo(x - slant * long, y + long);
    }
    strokePath(context, color, width);
  });
}

/**
 * `x` is the cloud's centre and `y` is close to its base. Six circles and a flat oval form a
 * single path, so the gradient covers the cloud as a whole and overlaps don't show.
 */
export function drawCloud(
  context: CardContext,
  x: number,
  y: number,
  w: number,
  h: number,
  top: string,
  bottom: string,
): void {
  context.beginPath();
  for (let i = 0; i < 6; i++) {
    const along = (i + 0.5) / 6;
    // The circles are larger in the middle, and every second one is smaller, which makes the
    // outline uneven: the first has a radius of about 0.57 `h`, the third 0.98 and the fourth
    // 0.84.
    const r = h * (0.42 + 0.58 * Math.sin(Math.PI * along)) * (i % 2 ? 0.86 : 1);
    const [cx, cy] = [x - w / 2 + w * along, y - 0.25 * r];
    // Without this move, a straight line would join each circle to the one before and become part
    // of the filled shape.
    context.moveTo(cx + r, cy);
    context.arc(cx, cy, r, 0, FULL_TURN);
  }
  context.moveTo(x + w / 2, y + 0.05 * h);
  context.ellipse(x, y + 0.05 * h, w / 2, 0.32 * h, 0, 0, FULL_TURN);
  fillPath(context, createGradientWithStops(context, 0, y - h, 0, y + 0.5 * h, createFadeStops(top, bottom)));
}

export function drawSun(context: CardContext, x: number, y: number, r: number, core: string, halo: string): void {
  drawSoftGlow(context, x, y, 6 * r, halo, 0.55);
  for (let ray = 0; ray < 16; ray++) {
    // Long, narrow rays alternate with short, wide ones: for a radius of 30 they reach 132 and 102
    // units from the centre.
    const [reach, half] = ray % 2 ? [4.4 * r, 0.22 * r] : [3.4 * r, 0.32 * r];
    drawAt(context, x, y, (ray * FULL_TURN) / 16, () => {
      tracePolyline(context, [
        [-0.12 * r, -1.25 * r],
        [-half, -reach],
        [half, -reach],
        [0.12 * r, -1.25 * r],
      ]);
      // The light fades to nothing at 4.6 `r`, just beyond the longest ray at 4.4 `r`, so the rays
      // have no hard ends.
      fillPath(
        context,
        addColorStops(
          context.createRadialGradient(0, 0, r, 0, 0, 4.6 * r),
          createFadeStops(addAlpha('#fff', 0.2), addAlpha('#fff', 0)),
        ),
      );
    });
  }
  // The inner circle is moved up and to the left, which puts the bright spot there and makes the
  // disc look round. It is drawn last and covers the inner part of the halo.
  const ball = context.createRadialGradient(x - 0.3 * r, y - 0.3 * r, 0.1 * r, x, y, r);
  fillDisc(context, addColorStops(ball, createFadeStops('#FFFFF4', addAlpha(core, 0.92), [0.55, core])), x, y, r);
}

export function drawBirds(
  context: CardContext,
  random: Random,
  count: number,
  [left, top]: Point,
  [w, h]: Point,
  color: string,
): void {
  withSavedState(context, () => {
    context.lineCap = 'round';
    context.beginPath();
    for (let i = 0; i < count; i++) {
      const [x, y, s] = [random(left, left + w), random(top, top + h), random(5, 10)];
      // A bird is two curved wings that meet at `x`, `y`, with the tips 0.35 `s` higher.
      context.moveTo(x - s, y - 0.35 * s);
      context.quadraticCurveTo(x - 0.45 * s, y - 0.6 * s, x, y);
      context.quadraticCurveTo(x + 0.45 * s, y - 0.6 * s, x + s, y - 0.35 * s);
    }
    strokePath(context, color, 2);
  });
}

/**
 * Each sideways step adds to the previous ones, so the line wanders. The result has `steps` + 1
 * points, and the first is exactly the given one.
 */
function zigzag([x, y]: Point, steps: number, down: number, sideways: () => number): Point[] {
  let at = x;
  return Array.from({ length: steps + 1 }, (_, step) => [step ? (at += sideways()) : at, y + step * down]);
}

export function drawLightning(context: CardContext, random: Random, x: number, y: number, length: number): void {
  const trunk = zigzag([x, y], 9, length / 9, () => random(-19, 19));
  // The branch leaves the trunk at its fifth point, 4/9 of the way down. Its steps are all
  // positive, so it runs to the right, and it falls by a third of `length`.
  const branch = zigzag(trunk[4] ?? [x, y], 4, length / 12, () => random(14, 30));
  // Both passes trace the same points, which were chosen beforehand. With new random points, the
  // bright core would not lie inside the glow.
  const pass = (blur: number, color: string, width: number, branchWidth: number): void =>
    drawWithGlow(context, '#B8C8FF', blur, () => {
      context.lineCap = context.lineJoin = 'round';
      tracePolyline(context, trunk);
      strokePath(context, color, width);
      tracePolyline(context, branch);
      strokePath(context, color, branchWidth);
    });
  // The wide, bluish pass comes first, so that the thin white core stays on top.
  pass(26, addAlpha('#DCE4FF', 0.9), 5, 2.6);
  pass(8, '#fff', 2, 1.2);
}

/** Draws round snowflakes or, if `slant` is given, the slanting streaks of a snowstorm. */
export function drawSnowflakes(context: CardContext, random: Random, count: number, slant = 0): void {
  for (let i = 0; i < count; i++) {
    // Both forms take four random numbers per flake, so `slant` doesn't shift the sequence for
    // what is drawn afterwards.
    const x = random(0, CARD_WIDTH);
    const y = random(0, SCENE_HEIGHT);
    const r = random(0.8, 3.2);
    const alpha = random(0.45, 0.95);
    if (slant) {
      // Larger flakes give longer and thicker streaks: with a radius of 2 and a slant of 1, the
      // line runs 12 units to the left and 6 up.
      tracePolyline(context, [
        [x, y],
        [x - 6 * r * slant, y - 3 * r],
      ]);
      strokePath(context, addAlpha('#F2F8FF', alpha), 0.8 * r);
    } else fillDisc(context, addAlpha('#fff', alpha), x, y, r);
  }
}
