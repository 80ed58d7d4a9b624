/**
 * Draws the leaves of the autumn theme. The front and the back of each kind of leaf are painted once for each colour
 * and then reused. A leaf that turns in the air is drawn narrower.
 */
import { MAPLE_LEAF_PATH } from '../../app/appearance/maple-leaf-path';
import {
  addLine,
  createPath,
  createPicture,
  drawAt,
  rgba,
  adjustBrightness,
  drawCentred,
  addColourStops,
  type CanvasContext,
  type CanvasPicture,
} from '../stage/canvas';
import type { Kind, Leaf } from './leaves';

type Shades = Record<'edge' | 'middle' | 'veins' | 'outline', string>;

/**
 * The shape of each kind of leaf. Greater values of `tip` and `base` make these two ends more pointed. `breadth` sets
 * the leaf's width, and `teeth` and `bite` set the number and the depth of the teeth at its edge.
 */
const BLADES = {
  oak: { tip: 0.95, base: 0.55, breadth: 0.4, teeth: 7, bite: 0.26 },
  birch: { tip: 1, base: 0.45, breadth: 0.5, teeth: 26, bite: 0.05 },
  aspen: { tip: 0.75, base: 0.6, breadth: 0.56, teeth: 30, bite: 0.04 },
  willow: { tip: 1.1, base: 0.7, breadth: 0.24, teeth: 0, bite: 0 },
};

const SIDE = 64;
/** The distance from the picture's centre to the leaf's tip. */
const REACH = 26;
const LENGTH = 1.72 * REACH;
const SAMPLES = Array.from({ length: 49 }, (_, at) => at / 48);

function paintMaple(pen: CanvasContext, { edge, middle, veins }: Shades): void {
  pen.scale(2.35, 2.35);
  pen.translate(-12, -12.5);
  pen.fillStyle = addColourStops(pen.createRadialGradient(12, 12.5, 0, 12, 12.5, 12), [
    [0, middle, 1],
    [1, edge, 1],
  ]);
  pen.fill(createPath(MAPLE_LEAF_PATH));
  pen.strokeStyle = rgba(veins, 0.7);
  pen.lineWidth = 0.45;
  addLine(pen, 12, 22, 12, 4);
  addLine(pen, 5.4, 9.6, 12, 14.4, 18.6, 9.6);
  addLine(pen, 7, 14.6, 12, 16.2, 17, 14.6);
  pen.stroke();
}

function paintBlade(pen: CanvasContext, kind: keyof typeof BLADES, { edge, middle, veins, outline }: Shades): void {
  const { tip, base, breadth, teeth, bite } = BLADES[kind];
  const profile = (along: number): number => along ** tip * (1 - along) ** base;
  const widest = Math.max(...SAMPLES.map(profile));
  const side = (sign: number): [number, number][] =>
    SAMPLES.map((along) => [
      sign * (profile(along) / widest) * breadth * 2 * REACH * (1 + bite * Math.sin(Math.PI * along * teeth)),
      along * LENGTH - REACH,
    ]);
  addLine(pen, ...side(1).flat(), ...side(-1).toReversed().flat());
  pen.fillStyle = addColourStops(pen.createLinearGradient(-REACH, 0, REACH, 0), [
    [0, edge, 1],
    [0.5, middle, 1],
    [1, edge, 1],
  ]);
  pen.fill();
  pen.strokeStyle = rgba(outline, 0.35);
  pen.lineWidth = 0.8;
  pen.stroke();

  pen.beginPath();
  addLine(pen, 0, 3 - REACH, 0, LENGTH - REACH + 6);
  for (let pair = 1; pair <= 5; pair++) {
    const y = (pair / 6.2) * LENGTH - REACH;
    addLine(pen, -0.42 * REACH, y - 2, 0, y + 4, 0.42 * REACH, y - 2);
  }
  pen.strokeStyle = rgba(veins, 0.6);
  pen.lineWidth = 1;
  pen.stroke();
}

function leafPicture(kind: Kind, rgb: string, back: boolean): CanvasPicture {
  const shades = {
    edge: adjustBrightness(rgb, back ? 0.55 : 0.7, 0.1),
    middle: adjustBrightness(rgb, back ? 0.95 : kind === 'maple' ? 1.12 : 1.1),
    veins: adjustBrightness(rgb, back ? 0.95 : 0.6),
    outline: adjustBrightness(rgb, 0.5),
  };
  return createPicture(SIDE, SIDE, (pen) => {
    pen.translate(SIDE / 2, SIDE / 2);
    if (kind === 'maple') paintMaple(pen, shades);
    else paintBlade(pen, kind, shades);
  });
}

const painted = new Map<string, CanvasPicture>();

export function drawLeaves(pen: CanvasContext, leaves: readonly Leaf[], opacity: number): void {
  for (const { kind, rgb, size, x, y, rot, flip, lying, alpha } of leaves) {
    const back = Math.cos(flip) < 0;
    const name = `${kind} ${rgb} ${back}`;
    const face = painted.get(name) ?? leafPicture(kind, rgb, back);
    painted.set(name, face);
    const across = lying ? 0.55 : Math.max(0.12, Math.abs(Math.cos(flip)));
    drawAt(pen, x, y, rot, () => drawCentred(pen, face, size, alpha * opacity), across, lying ? 0.62 : 1);
  }
}
