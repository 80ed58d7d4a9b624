/** Fits a wallpaper's picture to a window, and projects the world into that window. */
import { basisOf, depthOf, type Point, tangentOf } from '../../scene/projection';
import { SPB3D, type Wall } from '../pictures';
import { FAR_BANK, SPIRE } from './anchors';

/** A place in the window, and the pixels that a metre takes there. */
export type Spot = readonly [x: number, y: number, perMetre: number];

export interface Camera {
  /** The focal length, and where the view axis meets the window. */
  f: number;
  gx: number;
  gy: number;
  eye: Point;
  P(point: Point): Spot;
  /** Metres along the view axis; negative behind the eye. */
  D(point: Point): number;
  /** Where the picture goes, and its scale. */
  img: { x: number; y: number; w: number; h: number; s: number };
  horizon: number;
}

interface Fit {
  /** The view axis, as a share of the width. */
  gx: number;
  /** The focal length that it prefers, by the width, and the longest, by the height. */
  fw?: number;
  fh?: number;
  /** This point lies on the given line, moved `down` pixels. Without one, the axis stands at `centre` of the height. */
  anchor?: Point;
  down?: number;
  centre?: number;
  /** A point that stays so many pixels under the page's upper edge. */
  top?: readonly [Point, margin: number];
  /** Besides both sides. */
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
 * What one knows a place by. Where panes cover the rest, it stands in the band beside the page's title: this point so many
 * pixels under the page's upper edge. The avenue moves aside for it, so that its clock tower clears the title.
 */
const SIGN: Partial<Record<Wall, { point: Point; under: number; gx: number }>> = {
  neva: { point: FAR_BANK, under: 56, gx: 0.62 },
  palace: { point: [5, 38.6, -40], under: 8, gx: 0.5 },
  spas: { point: [0, 73.6, -85], under: 8, gx: 0.5 },
  nevsky: { point: [21, 38.8, -49], under: 8, gx: 0.6 },
  bridge: { point: FAR_BANK, under: 46, gx: 0.55 },
};

const SHORTEST_FOCUS = 140;

/** The focal length at which so many tangent units take so many pixels. */
const toFill = (pixels: number, tangents: number): number => pixels / Math.max(0.05, tangents);

/** The page begins at `top`. With `covered` only the band beside its title is free. */
export function cam3(
  wall: Wall,
  width: number,
  height: number,
  line: number,
  { top: pageTop = 0, covered = false } = {},
): Camera {
  const picture = SPB3D[wall];
  const { anchor, top: peak, fw = Infinity, fh = Infinity, down = 0, centre = 0, cover = [] } = FIT[wall];
  const [left, top, right, bottom] = picture.view;
  const basis = basisOf(picture);
  const below = (point: Point): number => tangentOf(basis, point)[1];
  const sign = covered ? SIGN[wall] : undefined;
  const gx = width * (sign ?? FIT[wall]).gx;
  const held = sign?.point ?? anchor;
  const ty = held ? below(held) : 0;
  const y = sign ? pageTop + sign.under : anchor ? line + down : centre * height;

  const f = Math.max(
    // As much of the place as fits beside the title.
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

  function P(point: Point): Spot {
    const [across, under, depth] = tangentOf(basis, point);
    return [gx + f * across, gy + f * under, f / depth];
  }

  return {
    f,
    gx,
    gy,
    eye,
    P,
    D: (point) => depthOf(basis, point),
    img: { x: gx + f * left, y: gy + f * top, w: picture.w * s, h: picture.h * s, s },
    horizon: P([eye[0], eye[1], eye[2] - 1e6])[1],
  };
}
