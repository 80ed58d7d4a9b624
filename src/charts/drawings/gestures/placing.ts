/** Creates a drawing by a single press, by dragging, or by clicking its points one after the other. */
import { sum } from '../../../foundation/lists';
import { flag } from '../../model/settings';
import type { Point } from '../../model/types';
import type { DrawingBoard, DrawingDraft } from '../edits/drawing-board';
import { add, askForLabel } from '../edits/edits';
import { gap, toSegments } from '../geometry/segments';
import type { TimePricePoint, DrawingCoordinates } from '../geometry/coordinates';
import { thinOutPoints } from '../tools/brush';
import { getChannelWidthAt } from '../tools/channel';
import { ends, type ToolId } from '../tools/drawing';
import { DEF } from '../tools/tools';

/**
 * Distances in pixels: a press that moves less is a click; two points that are nearer to each other count as the same.
 */
const CLICK = 6;
const SAME_POINT = 4;
/** Distances in pixels: between two points of a brush stroke, and the length of the shortest stroke that is stored. */
const STROKE_STEP = 3;
const SHORTEST_STROKE = 10;

/** Returns the time and price at the pointer. If the magnet is on, it snaps to a price of the candle. */
export function getPointWithMagnet(view: DrawingCoordinates, place: Point): TimePricePoint {
  return flag('magnet') ? view.snapToCandle(place) : view.toData(place);
}

async function placeText(board: DrawingBoard, a: TimePricePoint): Promise<void> {
  const text = await askForLabel();
  if (text) add(board, { type: 'text', a, text });
}

/** Moves the point that is being placed to the pointer. */
export function moveDraftPoint(draft: DrawingDraft, view: DrawingCoordinates, place: Point): void {
  if (draft.pts) {
    if (gap(draft.from, place) < STROKE_STEP) return;
    draft.pts.push(view.toData(place));
    draft.from = place;
    return;
  }
  draft.moved ||= gap(draft.from, place) >= CLICK;
  const spot = getPointWithMagnet(view, place);
  if (draft.stage === 2) draft.off = getChannelWidthAt(draft, spot, view);
  else draft.b = spot;
}

export function pressWithTool(board: DrawingBoard, view: DrawingCoordinates, type: ToolId, place: Point): void {
  const a = getPointWithMagnet(view, place);
  const { pts } = DEF[type];
  if (board.draft?.armed) moveDraftPoint(board.draft, view, place);
  else if (type === 'text') void placeText(board, a);
  else if (pts === 1) add(board, { type, a: { t: view.getNearestCandleOpen(a.t), v: a.v } });
  else {
    const points = pts === 'path' ? { pts: [view.toData(place)] } : { a, b: a };
    board.draft = { type, ...points, from: place, stage: 1, moved: false, armed: false };
  }
}

function endStroke(board: DrawingBoard, view: DrawingCoordinates, pts: TimePricePoint[]): void {
  board.draft = null;
  const length = sum(toSegments(pts.map((spot) => view.toScreen(spot))), (piece) => gap(...piece));
  if (length >= SHORTEST_STROKE) add(board, { type: 'brush', pts: thinOutPoints(pts) });
}

export function finishDraftPoint(
  board: DrawingBoard,
  draft: DrawingDraft,
  view: DrawingCoordinates,
  place: Point,
): void {
  if (draft.pts) return endStroke(board, view, draft.pts);
  const clicked = !draft.armed && !draft.moved;
  moveDraftPoint(draft, view, place);
  draft.armed = true;
  const { type, stage, off } = draft;
  const [a, b] = ends(draft);
  if (stage === 1 && (clicked || gap(view.toScreen(a), view.toScreen(b)) < SAME_POINT)) return;
  if (stage === 1 && DEF[type].pts === 3) {
    draft.stage = 2;
    draft.off = 0;
    return;
  }
  board.draft = null;
  add(board, { type, a, b, ...(off !== undefined && { off }) });
}
