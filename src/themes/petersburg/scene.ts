/** The prepared picture of the city, and the data that every drawing function gets for a frame. */
import type { Pen } from '../stage/brush';
import type { Surface } from '../stage/surfaces';
import type { Levels } from './levels';
import type { Order } from './order';
import type { Camera } from './pictured/fit';
import type { Leaves } from './pictured/leaves';
import type { DrawnCity, DrawnView } from './seam';

export interface Pictured {
  cam: Camera;
  /** The city has a canvas of its own, so that clouds, fireworks and ships can be drawn behind it. */
  city: Surface;
  /** The canal's water, cut out of the city's picture; it ends at the window's lower edge. */
  canal: Surface | null;
  leaves: Leaves | null;
}

/** While the pictures load, a scene has neither `pictured` nor `drawn`, but only the sky and the river. */
export interface Scene extends Order {
  back: Surface;
  /** The height of the waterline, of the end of a street, or of the courtyard's eaves. */
  horizon: number;
  pictured?: Pictured;
  drawn?: DrawnView & { painter: DrawnCity };
}

export interface Frame {
  pen: Pen;
  scene: Scene;
  /** The weather at this moment; `scene` has the one for which it was painted. */
  cur: Readonly<Levels>;
  /** In seconds. */
  t: number;
}

/** Copies a canvas without scaling its pixels. */
export function lay(pen: Pen, { canvas, ratio }: Surface, x = 0, y = 0): void {
  pen.drawImage(canvas, x, y, canvas.width / ratio, canvas.height / ratio);
}
