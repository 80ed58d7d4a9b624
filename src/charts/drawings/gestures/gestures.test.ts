/*
 * Checks the drawing gestures from pointer event to stored result. A test sends presses, moves and
 * lifts at screen points computed from a candle index and a price, then compares the stored
 * drawings, the selection, the draft, the active tool, the undo history or the price labels with
 * expected values. The editor in `board` is shared by the helpers and replaced before each test,
 * and a test may replace it again for another timeframe. Events have to come in the order press,
 * moves, lift, because a drag or a draft keeps its state on the editor between them.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { store } from '../../../foundation/store';
import { DAY, HOUR, MINUTE } from '../../../foundation/time/durations';
import { setDrawingToolbarOption } from '../../model/chart-settings';
import type { ChartLayout, Point } from '../../model/types';
import type { DrawingEditor } from '../edits/drawing-editor';
import { addDrawing } from '../edits/edit-drawings';
import {
  createCandle,
  KEY,
  createTestEditor,
  openTestDiary,
  getScreenPoint,
  createPoint,
  START,
} from '../edits/fixture';
import { getDrawingPriceScaleLabels, selectFittingPriceScaleLabels } from '../paint/price-scale-labels';
import { openDrawingSettings } from '../sheets/drawing-settings-sheet';
import { listDrawings } from '../store/drawing-store';
import type { DrawingSketch } from '../tools/drawing';
import {
  updateHoverAndGetCursor,
  handlePointerMove,
  handlePointerDown,
  handlePointerUp,
  stopDrawingGestureOnPinch,
} from './pointer-events';

vi.mock('../../../foundation/ui/toasts');
vi.mock('../sheets/drawing-settings-sheet');

/**
 * The line between these points rises 100 in price over 20 candles, which is 5 per candle. At
 * index 20 it is therefore at 150, and many coordinates below are derived from this.
 */
const ENDS = { a: createPoint(10, 100), b: createPoint(30, 200) };
let board: DrawingEditor;

beforeEach(() => {
  openTestDiary();
  board = createTestEditor();
  // Comes last, so that calls made while the diary and the editor are set up aren't counted by a
  // test.
  vi.clearAllMocks();
});

/**
 * Performs a whole mouse gesture and returns whether the press was taken. Without further points,
 * the lift happens at the place of the press, which makes it a click.
 */
function drag(from: Point, ...through: Point[]): boolean {
  const taken = handlePointerDown(board, from, false);
  for (const to of through) handlePointerMove(board, to);
  handlePointerUp(board, through.at(-1) ?? from);
  return taken;
}

/**
 * Stores a drawing and clears the selection, because a new drawing is otherwise selected.
 * Selection matters for hits: areas and handles respond only on the selected drawing.
 */
function put(sketch: DrawingSketch): string {
  const { id } = addDrawing(board, sketch);
  board.select(null);
  return id;
}

describe('creating a drawing', () => {
  test('between two clicks the line follows the mouse, and a second click at the first point is ignored', () => {
    board.setTool('trend');
    drag(getScreenPoint(10, 100));
    // The first click has armed the draft. This one ends less than `MIN_POINT_DISTANCE` from the
    // first point, so the draft stays open instead of becoming a line without length.
    drag(getScreenPoint(10, 102));
    updateHoverAndGetCursor(board, getScreenPoint(20, 150));
    expect([listDrawings(KEY), board.draft?.b]).toEqual([[], createPoint(20, 150)]);
    drag(getScreenPoint(30, 200));
    expect([board.selected(), board.tool]).toEqual([{ type: 'trend', id: board.sel, ...ENDS }, null]);
  });

  test('a channel gets its width from a third press, and Escape discards the unfinished drawing before the tool', () => {
    board.setTool('channel');
    drag(getScreenPoint(10, 100), getScreenPoint(30, 200));
    expect([board.cancel(), board.draft, board.tool]).toEqual([true, null, 'channel']);
    drag(getScreenPoint(10, 100), getScreenPoint(30, 200));
    // At index 20 the finished first line is at 150, so a press at 110 gives an offset of 110 -
    // 150 = -40.
    drag(getScreenPoint(20, 110));
    expect(listDrawings(KEY)).toMatchObject([{ ...ENDS, off: -40 }]);
  });

  test('a long brush stroke is stored with fewer points and the same ends, and a very short one is discarded', () => {
    board.setTool('brush');
    // This stroke covers only 8 in price and isn't stored. The tool stays active, so the next
    // stroke needs no new `setTool`.
    drag(getScreenPoint(10, 100), getScreenPoint(10, 104), getScreenPoint(10, 108));
    // The last step has `at` = 299, which gives index 10 + 1 = 11 and price 101 + 299 = 400. That
    // is the end point expected below.
    drag(getScreenPoint(10, 100), ...Array.from({ length: 300 }, (_, at) => getScreenPoint(10 + (at % 2), 101 + at)));
    const [{ pts = [] } = {}, other] = listDrawings(KEY);
    expect([pts.length, pts[0], pts.at(-1), other]).toEqual([
      90,
      createPoint(10, 100),
      createPoint(11, 400),
      undefined,
    ]);
  });

  test('the magnet moves a press to a candle price nearby; with "keep" the tool stays active and nothing is selected', () => {
    setDrawingToolbarOption('magnet', true);
    setDrawingToolbarOption('keep', true);
    board.setTool('hray');
    drag(getScreenPoint(10.3, 310));
    drag(getScreenPoint(10.3, 320));
    // The chart type decides which prices attract the pointer. Before the change 310 snaps to 300;
    // on the line chart 310 stays, while 250 snaps to 260. In all four cases index 10.3 becomes
    // candle 10.
    Object.assign(board.chart, { type: 'line' });
    drag(getScreenPoint(10.3, 310));
    drag(getScreenPoint(10.3, 250));
    expect(listDrawings(KEY).map(({ a }) => a)).toEqual([300, 320, 310, 260].map((v) => createPoint(10, v)));
    expect([board.tool, board.sel]).toEqual(['hray', null]);
  });
});

describe('a touch', () => {
  test.each(['hline', 'text', 'erase', 'trend'] as const)(
    'that becomes a pinch neither draws nor erases with the tool %s',
    (tool) => {
      const id = put({ type: 'hline', a: createPoint(1, 150) });
      board.setTool(tool);
      // The touch lands exactly on the stored line, so an eraser that acted on the press instead
      // of the lift would remove it.
      handlePointerDown(board, getScreenPoint(15, 150), true);
      handlePointerMove(board, getScreenPoint(16, 160));
      stopDrawingGestureOnPinch(board, getScreenPoint(16, 160));
      expect([listDrawings(KEY).map((one) => one.id), board.draft, board.tool]).toEqual([[id], null, tool]);
    },
  );

  test('places a horizontal line where the finger is lifted', () => {
    board.setTool('hline');
    handlePointerDown(board, getScreenPoint(10, 100), true);
    expect(listDrawings(KEY)).toEqual([]);
    handlePointerMove(board, getScreenPoint(10, 130));
    handlePointerUp(board, getScreenPoint(10, 130));
    expect(listDrawings(KEY)).toMatchObject([{ type: 'hline', a: { v: 130 } }]);
  });
});

test('the label of a level close to the current price moves above or below the label of that price', () => {
  const layout = board.chart.layout as ChartLayout;
  const price = board.chart.points().at(-1)?.c ?? 0;
  const near = layout.Y(price);
  for (const v of [price + 1, price - 1]) put({ type: 'hline', a: createPoint(1, v) });
  // Screen y grows downwards, so -20 is above the price label. The sign is split off before
  // rounding, because `Math.floor` alone would turn -20.4 into -21 but 20.4 into 20.
  expect(
    getDrawingPriceScaleLabels(board, layout).map(({ y = 0 }) => Math.sign(y - near) * Math.floor(Math.abs(y - near))),
  ).toEqual([-20, 20]);
});

describe('selecting', () => {
  const text = { type: 'text', a: ENDS.a, text: 'resistance', showText: false } as const;
  // Each row holds a drawing, a point that hits it and a point that doesn't. The misses probe the
  // limits of a shape: (40, 250) is on the trend line's extension beyond its end, (2, 60) is on
  // the ray's line but before its start, and (20, 150) is inside a rectangle that isn't selected.
  test.each<[DrawingSketch, Point, Point]>([
    [{ type: 'trend', ...ENDS }, getScreenPoint(20, 157), getScreenPoint(40, 250)],
    [{ type: 'arrow', ...ENDS }, getScreenPoint(30, 200), getScreenPoint(20, 160)],
    [{ type: 'ray', ...ENDS }, getScreenPoint(80, 450), getScreenPoint(2, 60)],
    [{ type: 'xline', ...ENDS }, getScreenPoint(2, 60), getScreenPoint(2, 80)],
    [{ type: 'hline', a: ENDS.a }, getScreenPoint(1, 107), getScreenPoint(1, 108)],
    [{ type: 'hray', a: ENDS.a }, getScreenPoint(90, 100), getScreenPoint(9, 100)],
    [{ type: 'vline', a: createPoint(10.9, 1) }, getScreenPoint(10, 400), getScreenPoint(11, 400)],
    [{ type: 'channel', ...ENDS, off: 80 }, getScreenPoint(20, 230), getScreenPoint(20, 190)],
    [{ type: 'rect', ...ENDS }, getScreenPoint(30, 150), getScreenPoint(20, 150)],
    [{ type: 'ellipse', ...ENDS }, getScreenPoint(20, 200), getScreenPoint(10, 100)],
    [{ type: 'brush', pts: [ENDS.a, createPoint(10, 200), ENDS.b] }, getScreenPoint(20, 200), getScreenPoint(20, 150)],
    [{ type: 'fib', ...ENDS }, getScreenPoint(90, 150), getScreenPoint(5, 150)],
    [{ type: 'measure', ...ENDS }, getScreenPoint(20, 215), getScreenPoint(20, 80)],
    [text, getScreenPoint(15, 100), getScreenPoint(17, 100)],
  ])('a $type is selected by a press on it, and not by a press beside it', (sketch, on, beside) => {
    const id = put(sketch);
    // The press beside the drawing has to come first. After a hit the drawing would be selected,
    // and then its area would count too.
    expect([drag(beside), drag(on), board.sel]).toEqual([false, true, id]);
  });

  test.each(['rect', 'ellipse', 'channel'] as const)('a selected %s can be dragged from anywhere inside it', (type) => {
    board.select(put({ type, ...ENDS, off: 80 }));
    expect(drag(getScreenPoint(18, 170))).toBe(true);
  });

  test('a press selects the newer of two equal lines, and a line rather than the ruler behind it', () => {
    put({ type: 'hline', a: createPoint(1, 150) });
    const newer = put({ type: 'hline', a: createPoint(2, 150) });
    const ruler = put({ type: 'measure', ...ENDS });
    // A press that isn't taken yields false instead of an id. At 156 the lines are 6 away and win
    // although the ruler was added last; at 170 they are too far away.
    const taken = [156, 170].map((v) => drag(getScreenPoint(15, v)) && board.sel);
    expect(taken).toEqual([newer, ruler]);
  });

  test('hidden drawings can only be erased, and drawings of other timeframes are not even erased', () => {
    put({ type: 'hline', a: createPoint(1, 150) });
    // Lies exactly on the other line, but belongs to timeframes up to one hour, so the eraser must
    // pass over it on this chart.
    const hourly = put({ type: 'hline', a: createPoint(1, 150), maxTf: HOUR });
    setDrawingToolbarOption('hide', true);
    expect(drag(getScreenPoint(15, 150))).toBe(false);
    board.setTool('erase');
    drag(getScreenPoint(15, 160));
    drag(getScreenPoint(15, 150));
    expect([listDrawings(KEY).map(({ id }) => id), board.tool]).toEqual([[hourly], 'erase']);
  });

  test('of two levels that are too close for two labels, the selected one has a label, otherwise the older one', () => {
    const [, second] = [100, 110].map((v) => put({ type: 'hline', a: createPoint(1, v) }));
    put({ type: 'hline', a: createPoint(1, 900) });
    const layout = board.chart.layout as ChartLayout;
    const getLabelledPrices = (): number[] =>
      selectFittingPriceScaleLabels(getDrawingPriceScaleLabels(board, layout), layout).map(({ v }) => v);
    expect(getLabelledPrices()).toEqual([100]);
    board.select(second ?? null);
    expect(getLabelledPrices()).toEqual([110]);
    // Added without `put`, so the channel is selected and its labels come first: its ends at 200
    // and 300, and its width handle at 250 + 100 = 350. The level at 110 has lost the selection,
    // so 100 gets its label back.
    addDrawing(board, { type: 'channel', a: createPoint(1, 200), b: createPoint(9, 300), off: 100 });
    expect(getLabelledPrices()).toEqual([200, 300, 350, 100]);
  });
});

describe('dragging', () => {
  test('is one undo step and one save, and follows the pointer even if older candles are loaded meanwhile', () => {
    const id = put({ type: 'trend', ...ENDS });
    vi.mocked(store.save).mockClear();
    handlePointerDown(board, getScreenPoint(20, 150), false);
    handlePointerMove(board, getScreenPoint(25, 170));
    // Two older candles raise every index by 2, and the viewport moves along. The grabbed point is
    // kept as a time, so the shift is still 20.5 - 20 = 0.5 candles.
    board.chart.points().unshift(createCandle(START - 2 * DAY), createCandle(START - DAY));
    Object.assign(board.chart.vp ?? {}, { right: 102 });
    handlePointerMove(board, getScreenPoint(20.5, 160));
    expect(board.find(id)).toMatchObject(ENDS);
    handlePointerUp(board, getScreenPoint(20.5, 160));
    expect(board.find(id)).toMatchObject({ a: createPoint(10.5, 110), b: createPoint(30.5, 210) });
    // One undo step comes from `put` and one from the drag. The save made by `put` was cleared
    // above.
    expect([board.history.undo.length, vi.mocked(store.save).mock.calls.length]).toEqual([2, 1]);
  });

  test.each<[string, () => unknown]>([
    ['Escape', () => board.cancel()],
    ['a tool', () => board.setTool('rect')],
  ])('is cancelled by %s, and the drawing returns to its old place', (_, interrupt) => {
    put({ type: 'trend', ...ENDS });
    handlePointerDown(board, getScreenPoint(20, 150), false);
    handlePointerMove(board, getScreenPoint(25, 170));
    interrupt();
    // The lift still arrives after the interruption and must not store the abandoned move.
    handlePointerUp(board, getScreenPoint(25, 170));
    expect([board.visible(), board.history.undo.length]).toMatchObject([[ENDS], 1]);
  });

  test('a corner of a rectangle changes one time and one price, and the middle of a channel only its width', () => {
    addDrawing(board, { type: 'rect', ...ENDS });
    // This corner combines the time of `a` with the price of `b`, so each end changes in one value
    // only.
    drag(getScreenPoint(10, 200), getScreenPoint(5, 260));
    expect(board.selected()).toMatchObject({ a: createPoint(5, 100), b: createPoint(30, 260) });
    addDrawing(board, { type: 'channel', ...ENDS, off: 200 });
    // The handle is at 150 + 200 = 350. At index 30 the first line is at 200, so the new offset is
    // 450 - 200 = 250.
    drag(getScreenPoint(20, 350), getScreenPoint(30, 450));
    expect(board.selected()).toMatchObject({ ...ENDS, off: 250 });
  });

  test('a ray that starts at 10:45 moves to the candle of 10:00 when it is dragged on the hourly chart', () => {
    board = createTestEditor(KEY, HOUR);
    put({ type: 'hray', a: { t: START + 10 * HOUR + 45 * MINUTE, v: 100 } });
    drag(getScreenPoint(40, 100), getScreenPoint(40.2, 150));
    expect(board.selected()?.a).toEqual({ t: START + 10 * HOUR, v: 150 });
  });

  test('a locked drawing takes the press but stays in place; two taps open its settings, and a cancelled touch is no tap', () => {
    put({ type: 'trend', ...ENDS, lock: true });
    const on = getScreenPoint(20, 150);
    expect(drag(on, getScreenPoint(40, 300))).toBe(true);
    // Moves too little for a drag, so this is the first tap. The cancelled touch that follows must
    // neither count as the second tap nor clear the first.
    drag(on, getScreenPoint(20, 152));
    handlePointerDown(board, on, true);
    handlePointerUp(board, on, true);
    expect(openDrawingSettings).not.toHaveBeenCalled();
    drag(on);
    expect(openDrawingSettings).toHaveBeenCalledOnce();
    expect([board.selected(), board.history.undo.length]).toMatchObject([ENDS, 1]);
  });
});
