// The cameras through which the scenes' pictures were made. The scripts in art/ use this same file, so whatever the
// app draws over a picture stands in the picture's own perspective.

/** Metres: x to the right, y up, the viewer looking toward −z. */
export type Point = readonly [x: number, y: number, z: number];

export interface PictureCamera {
  eye: Point;
  /** The point that it looks at. */
  tgt: Point;
  /** The picture's extent around the view axis in tangent units; y grows downward. */
  view: readonly [left: number, top: number, right: number, bottom: number];
  /** The focal length and the size, in the picture's pixels. */
  f: number;
  w: number;
  h: number;
}

export interface Basis {
  eye: Point;
  forward: Point;
  right: Point;
  up: Point;
}

/** Nearer points, and those behind the eye, are projected as if they stood this far ahead. */
const NEAREST = 0.5;

function unit([x, y, z]: Point): Point {
  const length = Math.hypot(x, y, z);
  return [x / length, y / length, z / length];
}

function along(axis: Point, eye: Point, point: Point): number {
  return (point[0] - eye[0]) * axis[0] + (point[1] - eye[1]) * axis[1] + (point[2] - eye[2]) * axis[2];
}

/** The camera's axes; it never leans sideways. */
export function basisOf({ eye, tgt }: Pick<PictureCamera, 'eye' | 'tgt'>): Basis {
  const forward = unit([tgt[0] - eye[0], tgt[1] - eye[1], tgt[2] - eye[2]]);
  const right = unit([-forward[2], 0, forward[0]]);
  const up: Point = [-right[2] * forward[1], right[2] * forward[0] - right[0] * forward[2], right[0] * forward[1]];
  return { eye, forward, right, up };
}

/** Metres along the view axis; negative behind the eye. */
export function depthOf({ eye, forward }: Basis, point: Point): number {
  return along(forward, eye, point);
}

/** Where a point lies from the view axis, in tangent units, and the depth that it was divided by. */
export function tangentOf(basis: Basis, point: Point): [tx: number, ty: number, depth: number] {
  const depth = Math.max(NEAREST, depthOf(basis, point));
  return [along(basis.right, basis.eye, point) / depth, -along(basis.up, basis.eye, point) / depth, depth];
}

/** A point's place in the camera's own picture, and the pixels that a metre takes there. */
export function pixelOf(camera: PictureCamera, point: Point): [x: number, y: number, perMetre: number] {
  const [tx, ty, depth] = tangentOf(basisOf(camera), point);
  return [(tx - camera.view[0]) * camera.f, (ty - camera.view[1]) * camera.f, camera.f / depth];
}
