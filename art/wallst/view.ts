import { createLens, type Lens, type Place } from '../brush/lens';
import type { Point } from '../brush/outlines';
import type { CanvasContext } from '../brush/paper';
import { drawAt } from '../brush/strokes';

export interface View {
  pen: CanvasContext;
  lens: Lens;
  eye: Place;
}

/**
 * A camera that looks horizontally. Its picture is shifted instead of the camera being tilted, so that vertical lines
 * stay vertical.
 */
export const createView = (pen: CanvasContext, eye: Place, focal: number, horizon: Point): View => ({
  pen,
  eye,
  lens: createLens(eye, [0, eye[1], 0], focal, horizon),
});

/** Runs `draw` at a place of the scene, in metres; `hair` is the width of the finest line there. */
export function drawInScene({ pen, lens }: View, place: Place, size: number, draw: (hair: number) => void): void {
  const scale = lens.scaleAt(place) * size;
  drawAt(pen, lens.see(place), scale, () => draw(Math.min(0.02, 0.9 / Math.abs(scale))));
}
