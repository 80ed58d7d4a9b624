/** Moving a drawing, as a whole or by a handle. */
import type { Point } from '../../model/types';
import type { Board, Drag } from '../edits/board';
import { restyle } from '../edits/edits';
import { gap } from '../geometry/segments';
import type { View } from '../geometry/view';
import { shifted } from '../tools/tools';
import { spotAt } from './placing';

/** A press that went less far, in px, is a tap. */
const TAP = 3;
const DOUBLE_TAP_MS = 420;

/** Always from the stored drawing, so that rounding doesn't pile up. */
export function dragTo(board: Board, drag: Drag, view: View, place: Point): void {
  const drawing = board.find(drag.id);
  if (!drawing || (!drag.to && gap(drag.from, place) < TAP)) return;
  const candles = view.indexAt(place.x) - view.idxOf(drag.under.t);
  if (drag.kind === 'none') drag.to = {};
  else if (drag.handle) drag.to = drag.handle.put(spotAt(view, place));
  else drag.to = shifted(drawing, candles, view.toData(place).v - drag.under.v, view);
}

/** Stores what has moved. False when nothing has: it was a tap. */
export function endDrag(board: Board, { id, kind, to }: Drag): boolean {
  board.drag = null;
  if (to && kind !== 'none') restyle(board, id, to);
  return to !== null;
}

/** True for the second of two quick taps on a drawing. */
export function tappedTwice(board: Board, id: string): boolean {
  const twice = board.lastTap?.id === id && Date.now() - board.lastTap.at < DOUBLE_TAP_MS;
  board.lastTap = twice ? null : { id, at: Date.now() };
  return twice;
}
