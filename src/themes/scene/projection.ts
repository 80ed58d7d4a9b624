// Perspective projection with the cameras of the scenes' pictures. The scripts in art/ that make the pictures use this
// same file, so what the app draws over a picture matches its perspective.

/** In metres: x to the right, y up. The camera looks toward −z. */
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

/** A camera's position and its axes. */
export interface CameraAxes {
  eye: Point3D;
  forward: Point3D;
  right: Point3D;
  up: Point3D;
}

/** Points nearer than this, or behind the camera, are projected as if they were this far away. */
const NEAREST = 0.5;

function unit([x, y, z]: Point3D): Point3D {
  const length = Math.hypot(x, y, z);
  return [x / length, y / length, z / length];
}

function along(axis: Point3D, eye: Point3D, point: Point3D): number {
  return (point[0] - eye[0]) * axis[0] + (point[1] - eye[1]) * axis[1] + (point[2] - eye[2]) * axis[2];
}

/** Returns the camera's axes. The camera never leans sideways. */
export function getCameraAxes({ eye, tgt }: Pick<PictureCamera, 'eye' | 'tgt'>): CameraAxes {
  const forward = unit([tgt[0] - eye[0], tgt[1] - eye[1], tgt[2] - eye[2]]);
  const right = unit([-forward[2], 0, forward[0]]);
  const up: Point3D = [-right[2] * forward[1], right[2] * forward[0] - right[0] * forward[2], right[0] * forward[1]];
  return { eye, forward, right, up };
}

/** The distance along the viewing direction in metres; negative behind the camera. */
export function getDepth({ eye, forward }: CameraAxes, point: Point3D): number {
  return along(forward, eye, point);
}

/** The tangents of the angles at which a point is seen, and the depth that was used for them. */
export function projectToTangents(basis: CameraAxes, point: Point3D): [tx: number, ty: number, depth: number] {
  const depth = Math.max(NEAREST, getDepth(basis, point));
  return [along(basis.right, basis.eye, point) / depth, -along(basis.up, basis.eye, point) / depth, depth];
}

/** A point's place in the camera's own picture, and how many pixels a metre takes there. */
export function projectToPixels(camera: PictureCamera, point: Point3D): [x: number, y: number, perMetre: number] {
  const [tx, ty, depth] = projectToTangents(getCameraAxes(camera), point);
  return [(tx - camera.view[0]) * camera.f, (ty - camera.view[1]) * camera.f, camera.f / depth];
}
