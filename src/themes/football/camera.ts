/** The pictures' camera, placed on a window. Everything in the stadium is drawn through it. */
import { clamp } from '../../foundation/helpers';
import type { DrawableImage } from '../scene/album';
import { basisOf, type Point, tangentOf } from '../scene/projection';
import { line, type Pen } from '../stage/brush';
import { FB3D } from './pictures';

export interface Camera {
  /** Of the window. */
  width: number;
  height: number;
  /** Where the point that it looks at is drawn, and the focal length, in pixels. */
  gx: number;
  gy: number;
  f: number;
}

const BASIS = basisOf(FB3D);
const [LEFT, TOP, RIGHT, BOTTOM] = FB3D.view;
const WIDE = 900;

/** With its target this far over the first card's lower edge, the goal stands on the page's horizon. */
const ABOVE_CARD_EDGE = 40;

/** Near enough for the picture to cover the window. `cardBottom` is null until the overview has been seen. */
export function stadiumCamera(width: number, height: number, cardBottom: number | null): Camera {
  const heroLine = cardBottom === null ? Math.round(0.34 * height) : cardBottom - ABOVE_CARD_EDGE;
  const gx = width * (width >= WIDE ? 0.6 : 0.66);
  const gy = clamp(heroLine, 0.2 * height, 0.5 * height);
  const wanted = Math.min(2 * width, 1.05 * height) * 0.61 * (width >= WIDE ? 0.9 : 1);
  return {
    width,
    height,
    gx,
    gy,
    f: Math.max(wanted, gx / -LEFT, (width - gx) / RIGHT, gy / -TOP, (height - gy) / BOTTOM),
  };
}

export function splashCamera(width: number, height: number): Camera {
  const [gx, gy] = [width / 2, 0.72 * height];
  return { width, height, gx, gy, f: Math.max(1.9 * width, (height - gy) / 1.05, gx / 0.55) };
}

export function project({ gx, gy, f }: Camera, point: Point): [x: number, y: number, perMetre: number] {
  const [across, down, depth] = tangentOf(BASIS, point);
  return [gx + across * f, gy + down * f, f / depth];
}

/** Adds a line through places of the stadium to the path. */
export function trace(pen: Pen, camera: Camera, points: readonly Point[]): void {
  line(pen, ...points.flatMap((point) => project(camera, point).slice(0, 2)));
}

export function layPicture(pen: Pen, { gx, gy, f }: Camera, picture: DrawableImage): void {
  pen.drawImage(picture, gx + LEFT * f, gy + TOP * f, (RIGHT - LEFT) * f, (BOTTOM - TOP) * f);
}
