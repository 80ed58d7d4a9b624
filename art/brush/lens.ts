import { basisOf, tangentOf, type Point as Place } from '../../src/themes/scene/projection';
import { polygon, polyline, type Point } from './outlines';

export type { Place };

/** A camera for painting in perspective with flat shapes. */
export interface Lens {
  see(place: Place): Point;
  /** Units of the picture to a metre at that place. */
  scaleAt(place: Place): number;
  /** The x and z of the ground that a point of the picture shows. */
  groundAt(x: number, y: number): Point;
  face(...corners: Place[]): string;
  edge(...places: Place[]): string;
}

export function lens(eye: Place, target: Place, focal: number, [axisX, axisY]: Point): Lens {
  const basis = basisOf({ eye, tgt: target });
  const { forward, right, up } = basis;
  const see = (place: Place): Point => {
    const [across, down] = tangentOf(basis, place);
    return [axisX + focal * across, axisY + focal * down];
  };
  return {
    see,
    scaleAt: (place) => focal / tangentOf(basis, place)[2],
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
