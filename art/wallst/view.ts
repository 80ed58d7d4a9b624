import { lens, type Lens, type Place } from '../brush/lens';
import type { Point } from '../brush/outlines';
import type { Pen } from '../brush/paper';
import { at } from '../brush/strokes';

export interface View {
  pen: Pen;
  lens: Lens;
  eye: Place;
}

/** The camera looks level and its picture is shifted, so that uprights stay upright, as a draughtsman has them. */
export const viewFrom = (pen: Pen, eye: Place, focal: number, horizon: Point): View => ({
  pen,
  eye,
  lens: lens(eye, [0, eye[1], 0], focal, horizon),
});

/** Draws at a place of the scene, in metres; `hair` is the width of the finest line there. */
export function stand({ pen, lens }: View, place: Place, size: number, draw: (hair: number) => void): void {
  const scale = lens.scaleAt(place) * size;
  at(pen, lens.see(place), scale, () => draw(Math.min(0.02, 0.9 / Math.abs(scale))));
}
