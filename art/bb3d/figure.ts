// The pieces of an animal that looks like a cut gem: flat shapes, drawn from back to front, each raised toward its
// inner points.
import { ease } from '../brush/colour';
import { turnedAbout, type Point } from '../brush/outlines';

/** Returns where a point of the resting animal is in a certain pose. */
export type Move = (point: Point) => Point;

export interface Piece {
  /** The corners, written "x,y x,y …". */
  outline: string;
  /** The points at which facets meet inside the outline. */
  peaks?: string;
  /** The piece's colours, from the darkest shade to the brightest light. */
  stone: readonly string[];
  move?: Move;
  /** Whether the piece is on the far side of the body, which is in shade. */
  far?: boolean;
  /** Whether the piece glows by itself. */
  shines?: boolean;
}

export const still: Move = (point) => point;

export const turn =
  (pivot: Point, degrees: number): Move =>
  (point) =>
    turnedAbout(point, pivot, degrees);

/** A joint of an upright leg: everything below it turns, and `give` units around it bend softly. */
export const joint =
  (pivot: Point, degrees: number, give: number, inner: Move = still): Move =>
  (point) =>
    turnedAbout(inner(point), pivot, degrees * ease(pivot[1] - give, pivot[1] + give, point[1]));

/**
 * Moves the points between x = `from`, which stay where they are, and x = `to`, which follow `move` completely, like a
 * neck that follows the head.
 */
export const following =
  (move: Move, from: number, to: number): Move =>
  ([x, y]) => {
    const [movedX, movedY] = move([x, y]);
    const share = ease(from, to, x);
    return [x + (movedX - x) * share, y + (movedY - y) * share];
  };

export const chain =
  (...moves: Move[]): Move =>
  (point) =>
    moves.reduce((moved, move) => move(moved), point);
