/** A baked scene, and what a frame hands to everything that moves over it. */
import type { Pen } from '../stage/brush';
import type { Surface } from '../stage/surfaces';
import type { Levels } from './levels';
import type { Order } from './order';
import type { Camera } from './pictured/fit';
import type { Leaves } from './pictured/leaves';
import type { DrawnCity, DrawnView } from './seam';

export interface Pictured {
  cam: Camera;
  /** A layer of its own, so that clouds, fireworks and ships can pass behind it. */
  city: Surface;
  /** The canal's water, cut out of the city; it ends at the window's lower edge. */
  canal: Surface | null;
  leaves: Leaves | null;
}

/** With neither a pictured nor a drawn city it is the sky and the river alone, while its pictures load. */
export interface Scene extends Order {
  back: Surface;
  /** The waterline, the end of a street, or the eaves of the yard. */
  horizon: number;
  pictured?: Pictured;
  drawn?: DrawnView & { painter: DrawnCity };
}

export interface Frame {
  pen: Pen;
  scene: Scene;
  /** The weather at this moment; the scene holds that of its bake. */
  cur: Readonly<Levels>;
  /** In seconds. */
  t: number;
}

/** Lays a baked surface pixel on pixel. */
export function lay(pen: Pen, { canvas, ratio }: Surface, x = 0, y = 0): void {
  pen.drawImage(canvas, x, y, canvas.width / ratio, canvas.height / ratio);
}
