/**
 * The virtual camera with which the stadium's pictures were made, fitted to the size of the window. Everything in the
 * stadium is drawn with this camera, so that it fits the pictures.
 */
import { clamp } from '../../foundation/helpers';
import type { DrawableImage } from '../scene/picture-cache';
import { getCameraAxes, type Point3D, projectToTangents } from '../scene/projection';
import { addLine, type CanvasContext } from '../stage/canvas';
import { STADIUM_PICTURES } from './pictures';

export interface Camera {
  /** The window's size. */
  width: number;
  height: number;
  /**
   * `gx` and `gy` are the position in the window of the point at which the camera looks. `f` is the focal length. All
   * three are in pixels.
   */
  gx: number;
  gy: number;
  f: number;
}

const BASIS = getCameraAxes(STADIUM_PICTURES);
const [LEFT, TOP, RIGHT, BOTTOM] = STADIUM_PICTURES.view;
const WIDE = 900;

/**
 * The camera looks at a point of the goal. This is how many pixels above the lower edge of the overview's first card
 * that point is placed, so the goal appears just above the edge.
 */
const ABOVE_CARD_EDGE = 40;

/**
 * Returns the camera for a window, zoomed in far enough that the stadium's picture covers the window. `cardBottom` is
 * the y of the lower edge of the overview's first card, or null if the overview hasn't been shown yet.
 */
export function createStadiumCamera(width: number, height: number, cardBottom: number | null): Camera {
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

export function createSplashCamera(width: number, height: number): Camera {
  const [gx, gy] = [width / 2, 0.72 * height];
  return { width, height, gx, gy, f: Math.max(1.9 * width, (height - gy) / 1.05, gx / 0.55) };
}

/** Returns the position in the window of a point of the stadium, and the length of a metre there in pixels. */
export function projectPoint({ gx, gy, f }: Camera, point: Point3D): [x: number, y: number, perMetre: number] {
  const [across, down, depth] = projectToTangents(BASIS, point);
  return [gx + across * f, gy + down * f, f / depth];
}

/** Adds a line through points of the stadium to the current path. */
export function addStadiumLine(pen: CanvasContext, camera: Camera, points: readonly Point3D[]): void {
  addLine(pen, ...points.flatMap((point) => projectPoint(camera, point).slice(0, 2)));
}

export function drawStadiumPicture(pen: CanvasContext, { gx, gy, f }: Camera, picture: DrawableImage): void {
  pen.drawImage(picture, gx + LEFT * f, gy + TOP * f, (RIGHT - LEFT) * f, (BOTTOM - TOP) * f);
}
