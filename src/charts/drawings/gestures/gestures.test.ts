import { beforeEach, describe, expect, test, vi } from 'vitest';
import { store } from '../../../foundation/store';
import { DAY, HOUR, MINUTE } from '../../../foundation/time/durations';
import { setFlag } from '../../model/settings';
import type { ChartLayout, Point } from '../../model/types';
import type { DrawingBoard } from '../edits/drawing-board';
import { add } from '../edits/edits';
import { candle, KEY, newBoard, openDiary, place, spot, START } from '../edits/fixture';
import { getDrawingTags, dropOverlappingTags } from '../paint/scale-tags';
import { editDrawing } from '../sheets/settings-sheet';
import { drawings } from '../store/store';
import type { Sketch } from '../tools/drawing';
import { hover, move, press, release, cancelPress } from './pointer';

vi.mock('../../../foundation/ui/toasts');
vi.mock('../sheets/settings-sheet');

const ENDS = { a: spot(10, 100), b: spot(30, 200) };
let board: DrawingBoard;

beforeEach(() => {
  openDiary();
  board = newBoard();
  vi.clearAllMocks();
});

function drag(from: Point, ...through: Point[]): boolean {
  const taken = press(board, from, false);
  for (const to of through) move(board, to);
  release(board, through.at(-1) ?? from);
  return taken;
}

function put(sketch: Sketch): string {
  const { id } = add(board, sketch);
  board.select(null);
  return id;
}

describe('making', () => {
  test('by clicks the line follows the mouse, and a second click on the first goes on waiting', () => {
    board.setTool('trend');
    drag(place(10, 100));
    drag(place(10, 102));
    hover(board, place(20, 150));
    expect([drawings(KEY), board.draft?.b]).toEqual([[], spot(20, 150)]);
    drag(place(30, 200));
    expect([board.selected(), board.tool]).toEqual([{ type: 'trend', id: board.sel, ...ENDS }, null]);
  });

  test('a channel takes its width from a third press; Escape drops the draft before the tool', () => {
    board.setTool('channel');
    drag(place(10, 100), place(30, 200));
    expect([board.cancel(), board.draft, board.tool]).toEqual([true, null, 'channel']);
    drag(place(10, 100), place(30, 200));
    drag(place(20, 110));
    expect(drawings(KEY)).toMatchObject([{ ...ENDS, off: -40 }]);
  });

  test('a long stroke is thinned between its ends, and a short one leaves nothing', () => {
    board.setTool('brush');
    drag(place(10, 100), place(10, 104), place(10, 108));
    drag(place(10, 100), ...Array.from({ length: 300 }, (_, at) => place(10 + (at % 2), 101 + at)));
    const [{ pts = [] } = {}, other] = drawings(KEY);
    expect([pts.length, pts[0], pts.at(-1), other]).toEqual([90, spot(10, 100), spot(11, 400), undefined]);
  });

  test('the magnet draws a near press onto the candle; with "keep" the tool stays and nothing is picked', () => {
    setFlag('magnet', true);
    setFlag('keep', true);
    board.setTool('hray');
    drag(place(10.3, 310));
    drag(place(10.3, 320));
    Object.assign(board.chart, { type: 'line' });
    drag(place(10.3, 310));
    drag(place(10.3, 250));
    expect(drawings(KEY).map(({ a }) => a)).toEqual([300, 320, 310, 260].map((v) => spot(10, v)));
    expect([board.tool, board.sel]).toEqual(['hray', null]);
  });
});

describe('a finger', () => {
  test.each(['hline', 'text', 'erase', 'trend'] as const)(
    'that becomes a pinch leaves nothing of the tool %s',
    (tool) => {
      const id = put({ type: 'hline', a: spot(1, 150) });
      board.setTool(tool);
      press(board, place(15, 150), true);
      move(board, place(16, 160));
      cancelPress(board, place(16, 160));
      expect([drawings(KEY).map((one) => one.id), board.draft, board.tool]).toEqual([[id], null, tool]);
    },
  );

  test('places a level where it is lifted', () => {
    board.setTool('hline');
    press(board, place(10, 100), true);
    expect(drawings(KEY)).toEqual([]);
    move(board, place(10, 130));
    release(board, place(10, 130));
    expect(drawings(KEY)).toMatchObject([{ type: 'hline', a: { v: 130 } }]);
  });
});

test('the tag of a level that the price comes near steps aside, to the side of its value', () => {
  const layout = board.chart.layout as ChartLayout;
  const price = board.chart.points().at(-1)?.c ?? 0;
  const near = layout.Y(price);
  for (const v of [price + 1, price - 1]) put({ type: 'hline', a: spot(1, v) });
  expect(
    getDrawingTags(board, layout).map(({ y = 0 }) => Math.sign(y - near) * Math.floor(Math.abs(y - near))),
  ).toEqual([-20, 20]);
});

describe('picking', () => {
  const text = { type: 'text', a: ENDS.a, text: 'resistance', showText: false } as const;
  test.each<[Sketch, Point, Point]>([
    [{ type: 'trend', ...ENDS }, place(20, 157), place(40, 250)],
    [{ type: 'arrow', ...ENDS }, place(30, 200), place(20, 160)],
    [{ type: 'ray', ...ENDS }, place(80, 450), place(2, 60)],
    [{ type: 'xline', ...ENDS }, place(2, 60), place(2, 80)],
    [{ type: 'hline', a: ENDS.a }, place(1, 107), place(1, 108)],
    [{ type: 'hray', a: ENDS.a }, place(90, 100), place(9, 100)],
    [{ type: 'vline', a: spot(10.9, 1) }, place(10, 400), place(11, 400)],
    [{ type: 'channel', ...ENDS, off: 80 }, place(20, 230), place(20, 190)],
    [{ type: 'rect', ...ENDS }, place(30, 150), place(20, 150)],
    [{ type: 'ellipse', ...ENDS }, place(20, 200), place(10, 100)],
    [{ type: 'brush', pts: [ENDS.a, spot(10, 200), ENDS.b] }, place(20, 200), place(20, 150)],
    [{ type: 'fib', ...ENDS }, place(90, 150), place(5, 150)],
    [{ type: 'measure', ...ENDS }, place(20, 215), place(20, 80)],
    [text, place(15, 100), place(17, 100)],
  ])('a $type is taken where it is, and not beside it', (sketch, on, beside) => {
    const id = put(sketch);
    expect([drag(beside), drag(on), board.sel]).toEqual([false, true, id]);
  });

  test.each(['rect', 'ellipse', 'channel'] as const)('a picked %s is held anywhere inside', (type) => {
    board.select(put({ type, ...ENDS, off: 80 }));
    expect(drag(place(18, 170))).toBe(true);
  });

  test('of equals the newer one is taken, and a ruler gives way to a line across it', () => {
    put({ type: 'hline', a: spot(1, 150) });
    const newer = put({ type: 'hline', a: spot(2, 150) });
    const ruler = put({ type: 'measure', ...ENDS });
    const taken = [156, 170].map((v) => drag(place(15, v)) && board.sel);
    expect(taken).toEqual([newer, ruler]);
  });

  test('hidden drawings are left to the eraser, and those of other timeframes to nobody', () => {
    put({ type: 'hline', a: spot(1, 150) });
    const hourly = put({ type: 'hline', a: spot(1, 150), maxTf: HOUR });
    setFlag('hide', true);
    expect(drag(place(15, 150))).toBe(false);
    board.setTool('erase');
    drag(place(15, 160));
    drag(place(15, 150));
    expect([drawings(KEY).map(({ id }) => id), board.tool]).toEqual([[hourly], 'erase']);
  });

  test('of two levels that are close the picked one has the tag, else the older', () => {
    const [, second] = [100, 110].map((v) => put({ type: 'hline', a: spot(1, v) }));
    put({ type: 'hline', a: spot(1, 900) });
    const layout = board.chart.layout as ChartLayout;
    const tagged = (): number[] => dropOverlappingTags(getDrawingTags(board, layout), layout).map(({ v }) => v);
    expect(tagged()).toEqual([100]);
    board.select(second ?? null);
    expect(tagged()).toEqual([110]);
    add(board, { type: 'channel', a: spot(1, 200), b: spot(9, 300), off: 100 });
    expect(tagged()).toEqual([200, 300, 350, 100]);
  });
});

describe('dragging', () => {
  test('is one step and one save, and follows the pointer though older candles arrive meanwhile', () => {
    const id = put({ type: 'trend', ...ENDS });
    vi.mocked(store.save).mockClear();
    press(board, place(20, 150), false);
    move(board, place(25, 170));
    board.chart.points().unshift(candle(START - 2 * DAY), candle(START - DAY));
    Object.assign(board.chart.vp ?? {}, { right: 102 });
    move(board, place(20.5, 160));
    expect(board.find(id)).toMatchObject(ENDS);
    release(board, place(20.5, 160));
    expect(board.find(id)).toMatchObject({ a: spot(10.5, 110), b: spot(30.5, 210) });
    expect([board.history.undo.length, vi.mocked(store.save).mock.calls.length]).toEqual([2, 1]);
  });

  test.each<[string, () => unknown]>([
    ['Escape', () => board.cancel()],
    ['a tool', () => board.setTool('rect')],
  ])('%s puts the drawing back', (_, interrupt) => {
    put({ type: 'trend', ...ENDS });
    press(board, place(20, 150), false);
    move(board, place(25, 170));
    interrupt();
    release(board, place(25, 170));
    expect([board.visible(), board.history.undo.length]).toMatchObject([[ENDS], 1]);
  });

  test('a corner changes one time and one price, the middle of a channel only its width', () => {
    add(board, { type: 'rect', ...ENDS });
    drag(place(10, 200), place(5, 260));
    expect(board.selected()).toMatchObject({ a: spot(5, 100), b: spot(30, 260) });
    add(board, { type: 'channel', ...ENDS, off: 200 });
    drag(place(20, 350), place(30, 450));
    expect(board.selected()).toMatchObject({ ...ENDS, off: 250 });
  });

  test('a ray from half past ten, lifted on the hourly chart, stays on the candle of ten', () => {
    board = newBoard(KEY, HOUR);
    put({ type: 'hray', a: { t: START + 10 * HOUR + 45 * MINUTE, v: 100 } });
    drag(place(40, 100), place(40.2, 150));
    expect(board.selected()?.a).toEqual({ t: START + 10 * HOUR, v: 150 });
  });

  test('a locked drawing holds the press and stays; two taps open its settings, a cancelled touch is none', () => {
    put({ type: 'trend', ...ENDS, lock: true });
    const on = place(20, 150);
    expect(drag(on, place(40, 300))).toBe(true);
    drag(on, place(20, 152));
    press(board, on, true);
    release(board, on, true);
    expect(editDrawing).not.toHaveBeenCalled();
    drag(on);
    expect(editDrawing).toHaveBeenCalledOnce();
    expect([board.selected(), board.history.undo.length]).toMatchObject([ENDS, 1]);
  });
});
