/** Draws the two leaves of the drawbridge, the halves of its middle span that are raised for ships. */
import type { PictureCache } from '../../scene/picture-cache';
import { fillGlow, type CanvasContext, drawAt } from '../../stage/canvas';
import { createSurface } from '../../stage/surfaces';
import { PETERSBURG_PICTURES } from '../pictures';
import type { CityCamera, ProjectedPoint } from './fit';

interface BridgeLeaf {
  picture: HTMLImageElement | HTMLCanvasElement;
  /** −1 for the left leaf, 1 for the right one. */
  side: number;
  box: readonly [x: number, y: number, width: number, height: number];
  pivot: ProjectedPoint;
  tip: ProjectedPoint;
}

export interface BridgeLeaves {
  both: readonly BridgeLeaf[];
  /** The y of the water's surface below the bridge, in the window. */
  waterline: number;
}

const RAISED = (68 * Math.PI) / 180;
const FAR = 10_000;
const SHARPEST = 1.5;

/**
 * Gives a leaf the colours of the hour and the haze that the rest of the bridge has. `x` and `y` are the leaf's place
 * in the window.
 */
type Dress = (pen: CanvasContext, x: number, y: number) => void;

function dressed(image: HTMLImageElement, [x, y, width, height]: BridgeLeaf['box'], dress: Dress): HTMLCanvasElement {
  const { canvas, ctx } = createSurface(width, height, SHARPEST);
  ctx.drawImage(image, 0, 0, width, height);
  dress(ctx, x, y);
  return canvas;
}

/** Returns both leaves, or null if the picture of one isn't loaded. */
export function createBridgeLeaves(
  { P, img }: CityCamera,
  album: PictureCache,
  light: string,
  dress?: Dress,
): BridgeLeaves | null {
  const both = (['leaf1', 'leaf2'] as const).flatMap((name, index): BridgeLeaf[] => {
    const image = album.get(`bridge-${name}-${light}`);
    const [x0, y0, x1, y1] = PETERSBURG_PICTURES.bridge.leaves[name];
    const side = index ? 1 : -1;
    const box = [img.x + x0 * img.s, img.y + y0 * img.s, (x1 - x0) * img.s, (y1 - y0) * img.s] as const;
    if (!image) return [];
    const picture = dress ? dressed(image, box, dress) : image;
    return [{ picture, side, box, pivot: P([23 * side, 9.2, -70]), tip: P([0.6 * side, 10.9, -57.5]) }];
  });
  return both.length === 2 ? { both, waterline: P([0, 0, -70])[1] } : null;
}

/**
 * Draws the leaves, their reflection and, when they are raised, their blinking red lights. `up` is how far they are
 * raised, from 0 to 1, and `t` is the time in seconds.
 */
export function drawBridgeLeaves(pen: CanvasContext, { both, waterline }: BridgeLeaves, up: number, t: number): void {
  function turned(paint: (leaf: BridgeLeaf) => void): void {
    for (const leaf of both) {
      const [x, y] = leaf.pivot;
      drawAt(pen, x, y, leaf.side * up * RAISED, () => {
        pen.translate(-x, -y);
        paint(leaf);
      });
    }
  }
  const drawBoth = (): void => turned(({ picture, box }) => pen.drawImage(picture, ...box));

  pen.save();
  pen.beginPath();
  pen.rect(-100, waterline, FAR, FAR);
  pen.clip();
  pen.globalAlpha = 0.26;
  pen.transform(1, 0, 0, -1, 0, 2 * waterline);
  drawBoth();
  pen.restore();
  drawBoth();
  if (up <= 0.2) return;
  turned(({ tip: [x, y] }) =>
    fillGlow(pen, x, y, 0, 9, [
      [0, '255, 80, 70', 0.5 + 0.5 * Math.abs(Math.sin(2 * t))],
      [1, '255, 60, 50', 0],
    ]),
  );
}
