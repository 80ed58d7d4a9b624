/** Creates a drawing by a single press, by dragging, or by clicking its points one after the other. */
import { sum } from '../../../foundation/lists';
import { isDrawingToolbarOptionOn } from '../../model/chart-settings';
import type { Point } from '../../model/types';
import type { DrawingEditor, DrawingDraft } from '../edits/drawing-editor';
import { addDrawing, askForDrawingText } from '../edits/edit-drawings';
import { getDistance, splitIntoSegments } from '../geometry/segments';
import type { TimePricePoint, DrawingCoordinates } from '../geometry/coordinates';
import { limitBrushPoints } from '../tools/brush';
import { getChannelPriceOffsetThroughPoint } from '../tools/channel';
import { getDrawingEnds, type ToolId } from '../tools/drawing';
import { DRAWING_TOOLS } from '../tools/drawing-tools';

/** A press that moves less than this number of pixels is a click. */
const CLICK_TOLERANCE = 6;
/** Two points that are nearer to each other than this number of pixels count as the same. */
const MIN_POINT_DISTANCE = 4;
/** The smallest distance in pixels between two points of a brush stroke. */
const MIN_STROKE_STEP = 3;
/** The length in pixels of the shortest brush stroke that is stored. */
const MIN_STROKE_LENGTH = 10;

/**
 * Returns the time and price at the pointer. If the magnet option is on, the point snaps to a nearby price of the
 * candle.
 */
export function getPointAtPointer(coordinates: DrawingCoordinates, pointer: Point): TimePricePoint {
  return isDrawingToolbarOptionOn('magnet') ? coordinates.snapToCandle(pointer) : coordinates.toData(pointer);
}

async function placeText(editor: DrawingEditor, a: TimePricePoint): Promise<void> {
  const text = await askForDrawingText();
  if (text) addDrawing(editor, { type: 'text', a, text });
}

/**
 * Updates an unfinished drawing while the pointer moves: its current point follows the pointer. For a channel whose
 * first line is finished, the pointer sets the channel's width. A brush stroke gets another point.
 */
export function moveDraftPoint(draft: DrawingDraft, coordinates: DrawingCoordinates, pointer: Point): void {
  if (draft.pts) {
    if (getDistance(draft.from, pointer) < MIN_STROKE_STEP) return;
    draft.pts.push(coordinates.toData(pointer));
    draft.from = pointer;
    return;
  }
  draft.moved ||= getDistance(draft.from, pointer) >= CLICK_TOLERANCE;
  const point = getPointAtPointer(coordinates, pointer);
  if (draft.stage === 2) draft.off = getChannelPriceOffsetThroughPoint(draft, point, coordinates);
  else draft.b = point;
}

export function startDrawing(
  editor: DrawingEditor,
  coordinates: DrawingCoordinates,
  type: ToolId,
  pointer: Point,
): void {
  const a = getPointAtPointer(coordinates, pointer);
  const { pts } = DRAWING_TOOLS[type];
  if (editor.draft?.armed) moveDraftPoint(editor.draft, coordinates, pointer);
  else if (type === 'text') void placeText(editor, a);
  else if (pts === 1) addDrawing(editor, { type, a: { t: coordinates.getNearestCandleOpenTime(a.t), v: a.v } });
  else {
    const points = pts === 'path' ? { pts: [coordinates.toData(pointer)] } : { a, b: a };
    editor.draft = { type, ...points, from: pointer, stage: 1, moved: false, armed: false };
  }
}

function finishBrushStroke(editor: DrawingEditor, coordinates: DrawingCoordinates, pts: TimePricePoint[]): void {
  editor.draft = null;
  const length = sum(splitIntoSegments(pts.map((point) => coordinates.toScreen(point))), (piece) =>
    getDistance(...piece),
  );
  if (length >= MIN_STROKE_LENGTH) addDrawing(editor, { type: 'brush', pts: limitBrushPoints(pts) });
}

/**
 * Continues an unfinished drawing when a press ends. Its current point is set, and the drawing is added if this was the
 * last one. A brush stroke is complete at once, and is discarded if it is too short.
 */
export function placeDraftPoint(
  editor: DrawingEditor,
  draft: DrawingDraft,
  coordinates: DrawingCoordinates,
  pointer: Point,
): void {
  if (draft.pts) return finishBrushStroke(editor, coordinates, draft.pts);
  const wasClick = !draft.armed && !draft.moved;
  moveDraftPoint(draft, coordinates, pointer);
  draft.armed = true;
  const { type, stage, off } = draft;
  const [a, b] = getDrawingEnds(draft);
  if (stage === 1 && (wasClick || getDistance(coordinates.toScreen(a), coordinates.toScreen(b)) < MIN_POINT_DISTANCE))
    return;
  if (stage === 1 && DRAWING_TOOLS[type].pts === 3) {
    draft.stage = 2;
    draft.off = 0;
    return;
  }
  editor.draft = null;
  addDrawing(editor, { type, a, b, ...(off !== undefined && { off }) });
}
