import { getCameraAxes, projectToTangents, type Point3D as Place } from '../../src/themes/scene/projection';
import { polygon, polyline, type Point } from './outlines';

export type { Place };

/** A camera for painting flat shapes in perspective. */
export interface Lens {
  /** Projects a place into the picture. */
  see(place: Place): Point;
  /** How many units of the picture a metre takes at that place. */
  scaleAt(place: Place): number;
  /** Returns the x and z of the point on the ground that is visible at a point of the picture. */
  groundAt(x: number, y: number): Point;
  /** The outline of a polygon, as SVG path text. */
  face(...corners: Place[]): string;
  /** A line through the places, as SVG path text. */
  edge(...places: Place[]): string;
}

export function createLens(eye: Place, target: Place, focal: number, [axisX, axisY]: Point): Lens {
  const basis = getCameraAxes({ eye, tgt: target });
  const { forward, right, up } = basis;
  const see = (place: Place): Point => {
    const [across, down] = projectToTangents(basis, place);
    return [axisX + focal * across, axisY + focal * down];
  };
  return {
    see,
    scaleAt: (place) => focal / projectToTangents(basis, place)[2],
    groundAt(x, y) {
      const ray = (axis: 0 | 1 | 2): number =>
        focal * forward[axis] + (x - axisX) * right[axis] + (axisY - y) * up[axis];
      const reach = -eye[1] / ray(1);
      return [eye[0] + ray(0) * reach, eye[2] + ray(2) * reach];
    },
    face: (...corners) => polygon(corners.map(see)),
    edge: (...places) => polyline(places.map(see)),
  };
}
