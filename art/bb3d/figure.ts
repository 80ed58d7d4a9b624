// An animal cut like a gem: flat pieces, back to front, each swelling from its outline to its inner points.
import { ease } from '../brush/colour';
import { turnedAbout, type Point } from '../brush/outlines';

/** Where a point of the drawing at rest goes in a pose. */
export type Move = (point: Point) => Point;

export interface Piece {
  /** "x,y x,y …" */
  outline: string;
  /** The points at which facets meet inside the outline. */
  peaks?: string;
  /** Its colours from deepest shade to brightest light. */
  stone: readonly string[];
  move?: Move;
  /** On the far side of the body, so in its shade. */
  far?: boolean;
  /** Gives light instead of taking it. */
  shines?: boolean;
}

export const still: Move = (point) => point;

export const turn =
  (pivot: Point, degrees: number): Move =>
  (point) =>
    turnedAbout(point, pivot, degrees);

/** A joint of an upright limb: what hangs below it turns, with `give` units of soft flesh around it. */
export const joint =
  (pivot: Point, degrees: number, give: number, inner: Move = still): Move =>
  (point) =>
    turnedAbout(inner(point), pivot, degrees * ease(pivot[1] - give, pivot[1] + give, point[1]));

/** Stays with the body at x = `from` and follows `move` wholly from x = `to` on, as a neck follows the head. */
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
