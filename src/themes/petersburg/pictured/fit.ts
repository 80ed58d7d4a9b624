/** Fits a wallpaper's picture to the window, and computes where points of the city are in the window. */
import { getCameraAxes, getDepth, type Point3D, projectToTangents } from '../../scene/projection';
import { PETERSBURG_PICTURES, type Wall } from '../pictures';
import { FAR_BANK, SPIRE } from './anchors';

/** A place in the window, and how many pixels a metre takes there. */
export type ProjectedPoint = readonly [x: number, y: number, perMetre: number];

export interface CityCamera {
  /** The focal length in pixels, and the point of the window (`gx`, `gy`) at which the camera looks. */
  f: number;
  gx: number;
  gy: number;
  eye: Point3D;
  /** Projects a point of the city into the window. */
  P(point: Point3D): ProjectedPoint;
  /** Returns a point's distance from the camera along the viewing direction, in metres; negative behind the camera. */
  D(point: Point3D): number;
  /** The picture's place in the window, and its scale. */
  img: { x: number; y: number; w: number; h: number; s: number };
  horizon: number;
}

/** How a wallpaper is placed in windows of different sizes. */
interface Fit {
  /** The x of the point at which the camera looks, as a share of the window's width. */
  gx: number;
  /**
   * The preferred focal length is the smaller of these shares of the window's width (`fw`) and height (`fh`). It is
   * exceeded if the picture would otherwise not fill the window.
   */
  fw?: number;
  fh?: number;
  /**
   * The point of the city that is placed `down` pixels below the `line` given to `fitCamera`. Without `anchor`, the
   * camera looks at `centre`, a share of the window's height.
   */
  anchor?: Point3D;
  down?: number;
  centre?: number;
  /**
   * A point of the city, such as the top of a spire, that should stay at least `margin` pixels below the page's upper
   * edge.
   */
  top?: readonly [Point3D, margin: number];
  /** The edges of the window that the picture must also reach, besides both sides. */
  cover?: readonly ('top' | 'bottom')[];
}

const FIT: Record<Wall, Fit> = {
  neva: { anchor: FAR_BANK, top: [SPIRE, 26], fw: 1.15, gx: 0.55 },
  bridge: { anchor: FAR_BANK, top: [SPIRE, 26], fw: 1.1, gx: 0.5 },
  palace: { anchor: [5, 0, -150], top: [[5, 38.6, -40], 22], fw: 1.15, gx: 0.5, cover: ['bottom'] },
  spas: { anchor: [0, 2.6, -68], top: [[0, 73.6, -85], 22], fw: 1.15, gx: 0.5, cover: ['top', 'bottom'] },
  nevsky: { anchor: [0, 6.5, -3000], down: 26, fw: 1.25, fh: 0.62, gx: 0.5, cover: ['top', 'bottom'] },
  yard: { centre: 0.42, fh: 0.62, gx: 0.5, cover: ['top', 'bottom'] },
};

/**
 * The landmarks for pages where only a band beside the title shows the city. `point` is placed `under` pixels below the
 * page's upper edge, and `gx` replaces the usual value, so that the title doesn't hide the landmark.
 */
const LANDMARKS: Partial<Record<Wall, { point: Point3D; under: number; gx: number }>> = {
  neva: { point: FAR_BANK, under: 56, gx: 0.62 },
  palace: { point: [5, 38.6, -40], under: 8, gx: 0.5 },
  spas: { point: [0, 73.6, -85], under: 8, gx: 0.5 },
  nevsky: { point: [21, 38.8, -49], under: 8, gx: 0.6 },
  bridge: { point: FAR_BANK, under: 46, gx: 0.55 },
};

const SHORTEST_FOCUS = 140;

/**
 * Returns the focal length at which something takes `pixels` in the window. `tangents` is its size at a focal length of
 * 1.
 */
const toFill = (pixels: number, tangents: number): number => pixels / Math.max(0.05, tangents);

/**
 * Returns the camera for a window. `line` is the y at which the wallpaper's anchor is placed, and the page begins at
 * `top`. With `covered`, only a band beside the page's title shows the city, and most wallpapers place a landmark there
 * instead of the anchor.
 */
export function fitCamera(
  wall: Wall,
  width: number,
  height: number,
  line: number,
  { top: pageTop = 0, covered = false } = {},
): CityCamera {
  const picture = PETERSBURG_PICTURES[wall];
  const { anchor, top: peak, fw = Infinity, fh = Infinity, down = 0, centre = 0, cover = [] } = FIT[wall];
  const [left, top, right, bottom] = picture.view;
  const basis = getCameraAxes(picture);
  const below = (point: Point3D): number => projectToTangents(basis, point)[1];
  const sign = covered ? LANDMARKS[wall] : undefined;
  const gx = width * (sign ?? FIT[wall]).gx;
  const held = sign?.point ?? anchor;
  const ty = held ? below(held) : 0;
  const y = sign ? pageTop + sign.under : anchor ? line + down : centre * height;

  const f = Math.max(
    // Beside the page's title (`sign`) the focal length is as short as possible, so that most of the place is visible.
    // Otherwise it follows the window's size, but the highest point (`peak`) should stay visible.
    sign ? 0 : Math.min(fw * width, fh * height, peak ? toFill(y - pageTop - peak[1], ty - below(peak[0])) : Infinity),
    anchor ? SHORTEST_FOCUS : 0,
    toFill(gx, -left),
    toFill(width - gx, right),
    cover.includes('top') ? toFill(y, ty - top) : 0,
    cover.includes('bottom') ? toFill(height - y, bottom - ty) : 0,
  );
  const gy = y - f * ty;
  const s = f / picture.f;
  const { eye } = picture;

  function P(point: Point3D): ProjectedPoint {
    const [across, under, depth] = projectToTangents(basis, point);
    return [gx + f * across, gy + f * under, f / depth];
  }

  return {
    f,
    gx,
    gy,
    eye,
    P,
    D: (point) => getDepth(basis, point),
    img: { x: gx + f * left, y: gy + f * top, w: picture.w * s, h: picture.h * s, s },
    horizon: P([eye[0], eye[1], eye[2] - 1e6])[1],
  };
}
