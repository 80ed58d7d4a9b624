// Perspective projection with the cameras of the scenes' pictures. The scripts in art/ that make the pictures use this
// same file, so what the app draws over a picture matches its perspective.

/** A point or a direction in a scene, in metres: x to the right, y up. The cameras look toward −z. */
export type Point3D = readonly [x: number, y: number, z: number];

/** The camera with which a picture was made. */
export interface PictureCamera {
  eye: Point3D;
  /** The point at which the camera looks. */
  tgt: Point3D;
  /** The picture's edges as tangents of the angle from the viewing direction; y grows downward. */
  view: readonly [left: number, top: number, right: number, bottom: number];
  /** The focal length and the picture's size, in pixels. */
  f: number;
  w: number;
  h: number;
}

/** A camera's position, and three directions of length 1 as seen from it. */
export interface CameraAxes {
  eye: Point3D;
  forward: Point3D;
  right: Point3D;
  up: Point3D;
}

/**
 * Points that are nearer to the camera than this many metres, or behind it, are projected as if they were this far
 * away.
 */
const NEAREST = 0.5;

function unit([x, y, z]: Point3D): Point3D {
  const length = Math.hypot(x, y, z);
  return [x / length, y / length, z / length];
}

function along(axis: Point3D, eye: Point3D, point: Point3D): number {
  return (point[0] - eye[0]) * axis[0] + (point[1] - eye[1]) * axis[1] + (point[2] - eye[2]) * axis[2];
}

/** Returns the camera's position and axes. The camera is never tilted sideways, so the horizon is level. */
export function getCameraAxes({ eye, tgt }: Pick<PictureCamera, 'eye' | 'tgt'>): CameraAxes {
  const forward = unit([tgt[0] - eye[0], tgt[1] - eye[1], tgt[2] - eye[2]]);
  const right = unit([-forward[2], 0, forward[0]]);
  const up: Point3D = [-right[2] * forward[1], right[2] * forward[0] - right[0] * forward[2], right[0] * forward[1]];
  return { eye, forward, right, up };
}

/**
 * Returns how far a point is from the camera along the viewing direction, in metres. The result is negative behind the
 * camera.
 */
export function getDepth({ eye, forward }: CameraAxes, point: Point3D): number {
  return along(forward, eye, point);
}

/**
 * Returns the tangents of the angles between the viewing direction and a point, to the right and down, and the distance
 * in metres that was used for them.
 */
export function projectToTangents(basis: CameraAxes, point: Point3D): [tx: number, ty: number, depth: number] {
  const depth = Math.max(NEAREST, getDepth(basis, point));
  return [along(basis.right, basis.eye, point) / depth, -along(basis.up, basis.eye, point) / depth, depth];
}

/** Returns a point's position in the camera's picture, and how many pixels a metre takes at that distance. */
export function projectToPixels(camera: PictureCamera, point: Point3D): [x: number, y: number, perMetre: number] {
  const [tx, ty, depth] = projectToTangents(getCameraAxes(camera), point);
  return [(tx - camera.view[0]) * camera.f, (ty - camera.view[1]) * camera.f, camera.f / depth];
}
