/*
 * Checks how edits to drawings pass through the store, the undo history and the alerts, by calling
 * the edit functions on test editors and reading the stored list back. Editors created for the
 * same instrument share that list, but each has its own undo history, so two of them stand for two
 * charts. A test diary is opened before every test, and some tests write to its settings directly
 * to set up a state that no edit would produce. The last test puts a small replacement in the
 * place of the alerts module.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { Settings } from '../../../diary/settings';
import { type Namespace, QZ } from '../../../foundation/qz';
import { store } from '../../../foundation/store';
import { DAY, HOUR, MINUTE } from '../../../foundation/time/durations';
import { toast } from '../../../foundation/ui/toasts';
import {
  listDrawings,
  MONTH_TIMEFRAME,
  onDrawingsChange,
  storeDrawings,
  isDrawingShownOnTimeframe,
  getStoredDrawings,
} from '../store/drawing-store';
import type { Drawing, DrawingPatch } from '../tools/drawing';
import { getEnabledDrawingAlert, toggleDrawingAlert } from './drawing-alerts';
import {
  addDrawing,
  addHorizontalLine,
  removeAllDrawings,
  duplicateDrawing,
  pasteDrawing,
  removeDrawing,
  applyDrawingPatch,
  undoOrRedo,
  applyDrawingPatchIfValid,
} from './edit-drawings';
import { KEY, createTestEditor, openTestDiary, createPoint } from './fixture';

// Vitest moves these calls above the imports, so the modules under test get the mocks too and the
// last test can read the recorded toasts.
vi.mock('../../../foundation/ui/toasts');
vi.mock('../../../app/frame/bell');

const TREND = { type: 'trend', a: createPoint(10, 100), b: createPoint(20, 200) } as const;
/**
 * The id comes from the price, so a test can name a stored line directly: `level(70)` has the id
 * `l70`.
 */
const level = (v: number): Drawing => ({ id: `l${v}`, type: 'hline', a: createPoint(0, v) });
const prices = (): unknown[] => listDrawings(KEY).map(({ a }) => a?.v);

let settings: Settings;
beforeEach(() => {
  settings = openTestDiary();
  // The last test sets this global. Without it, the optional calls in the alert functions do
  // nothing.
  delete QZ.alerts;
  vi.clearAllMocks();
});

describe('stored drawings', () => {
  test('a change calls only the listeners of its instrument, and an instrument without drawings leaves the settings', () => {
    const [ours, theirs] = [vi.fn<() => void>(), vi.fn<() => void>()];
    const stops = [onDrawingsChange(KEY, ours), onDrawingsChange('tv:SPX', theirs)];
    storeDrawings(KEY, [level(1)]);
    storeDrawings(KEY, []);
    // Unsubscribes before the checks, so that a failed expectation leaves no listener behind for
    // later tests.
    for (const stop of stops) stop();
    // Storing one line and then an empty list makes two calls for this instrument and none for the
    // other. The emptied list loses its key, so `chartDraw` is `{}` and not an object with an
    // empty array.
    expect([ours.mock.calls.length, theirs.mock.calls.length, settings.chartDraw]).toEqual([2, 0, {}]);
    expect(store.save).toHaveBeenCalledTimes(2);
  });

  test('damaged entries are ignored, and edits keep them in the settings', () => {
    // Three kinds of damage: no object at all, a trend line without its second point, and a type
    // that isn't a tool but is a property name that every plain object inherits.
    const damaged = [
      null,
      { id: 'x', type: 'trend', a: createPoint(0, 1) },
      { id: 'y', type: 'constructor', a: createPoint(0, 1) },
    ];
    settings.chartDraw = { [KEY]: [...damaged, level(5)] };
    const editor = createTestEditor();
    addHorizontalLine(editor, 6);
    expect(prices()).toEqual([5, 6]);
    removeAllDrawings(editor);
    expect(getStoredDrawings(KEY)).toEqual(damaged);
  });

  // The columns are 15 minutes, 1 hour, 31 days and 366 days. Both limits are inclusive, so one
  // hour passes as a minimum and as a maximum. With both set to a month, 31 days passes and 366
  // days is too long.
  test.each([
    [{ minTf: HOUR }, [false, true, true, true]],
    [{ maxTf: HOUR }, [true, true, false, false]],
    [{ minTf: MONTH_TIMEFRAME, maxTf: MONTH_TIMEFRAME }, [false, false, true, false]],
  ])(
    'a drawing limited to %o appears only on those timeframes, and a candle of 31 days counts as monthly',
    (bounds, shown) => {
      const drawing = { ...level(1), ...bounds };
      expect([15 * MINUTE, HOUR, 31 * DAY, 366 * DAY].map((tf) => isDrawingShownOnTimeframe(drawing, tf))).toEqual(
        shown,
      );
      // Without a known timeframe the limits don't apply. The editor passes none while its chart
      // has no data.
      expect(isDrawingShownOnTimeframe(drawing, null)).toBe(true);
    },
  );
});

describe('undo', () => {
  test('reverts only the changes of its own chart, not those of another chart of the same instrument', () => {
    const [one, other] = [createTestEditor(), createTestEditor()];
    addHorizontalLine(one, 1);
    addHorizontalLine(other, 2);
    undoOrRedo(one, 'undo');
    expect(prices()).toEqual([2]);
    undoOrRedo(one, 'redo');
    removeAllDrawings(one);
    addHorizontalLine(other, 3);
    undoOrRedo(one, 'undo');
    expect(prices()).toEqual([1, 2, 3]);
  });

  test('restores a drawing at its old place in the list, also one that was dropped because the list was full', () => {
    const full = Array.from({ length: 150 }, (_, at) => level(at + 1));
    storeDrawings(KEY, full);
    const editor = createTestEditor();
    addHorizontalLine(editor, 151);
    expect([prices().length, prices()[0]]).toEqual([150, 2]);
    removeDrawing(editor, 'l70');
    applyDrawingPatch(editor, 'l3', { w: 4 });
    const changed = listDrawings(KEY);
    while (undoOrRedo(editor, 'undo'));
    expect(listDrawings(KEY)).toEqual(full);
    while (undoOrRedo(editor, 'redo'));
    expect(listDrawings(KEY)).toEqual(changed);
  });

  test('keeps forty steps, and a new change clears the steps that could be redone', () => {
    const editor = createTestEditor();
    removeAllDrawings(editor);
    // Clearing an empty list changes nothing and therefore records no step.
    expect(undoOrRedo(editor, 'undo')).toBe(false);
    for (let price = 1; price <= 41; price++) addHorizontalLine(editor, price);
    while (undoOrRedo(editor, 'undo'));
    expect([prices(), editor.sel]).toEqual([[1], null]);
    addHorizontalLine(editor, 7);
    expect(undoOrRedo(editor, 'redo')).toBe(false);
  });
});

test('a duplicate is moved away from its original, a copy on another instrument keeps its place, and neither is locked', () => {
  const editor = createTestEditor();
  const original = addDrawing(editor, { ...TREND, lock: true });
  duplicateDrawing(editor, original.id);
  // Both points move by the same amount, from 10 to 12 and from 100 to 80 for the first, so the
  // shape is kept. `toEqual` would also accept a `lock` that is present but undefined.
  expect(editor.selected()).toEqual({ type: 'trend', id: editor.sel, a: createPoint(12, 80), b: createPoint(22, 180) });
  expect(pasteDrawing(createTestEditor('mexc:SOLUSDT'), original)).toEqual({
    ...TREND,
    id: expect.not.stringMatching(original.id),
  });
});

test('a new drawing gets the style that was last chosen for its tool', () => {
  const editor = createTestEditor();
  applyDrawingPatch(editor, addDrawing(editor, TREND).id, { color: '#FF0000', dash: 1 });
  // The width was never patched, yet it comes along as 2: the whole style is remembered, not only
  // the changed fields. It is kept per tool, so the horizontal line below gets no colour.
  expect(addDrawing(editor, TREND)).toEqual({ ...TREND, id: editor.sel, color: '#FF0000', w: 2, dash: 1 });
  expect(addHorizontalLine(editor, 5)).not.toHaveProperty('color');
});

// The optional third value is merged into the drawing before the update. The crossing bounds need
// it: a minimum of a day is wrong only beside the stored maximum of an hour. The time 9e15 exceeds
// the largest JavaScript date, 8.64e15 ms.
test.each<[string, DrawingPatch, DrawingPatch?]>([
  ['a price that is no number', { a: { t: 0, v: NaN } }],
  ['a time beyond all dates', { b: { t: 9e15, v: 1 } }],
  ['a path of one point', { pts: [createPoint(0, 1)] }],
  ['a colour by name', { textColor: 'red' }],
  ['a width of 5', { w: 5 }],
  ['a text of 73 px', { textSize: 73 }],
  ['bounds that cross', { minTf: DAY }, { maxTf: HOUR }],
  ['a move of what is locked', { a: createPoint(1, 1) }, { lock: true }],
])('an update with %s is rejected as a whole', (_, patch, before) => {
  const editor = createTestEditor();
  const drawing = addDrawing(editor, { ...TREND, ...before });
  // The valid colour goes along with the bad value, so a partly applied patch would show in the
  // list. The single undo step is the one from adding the drawing.
  expect(applyDrawingPatchIfValid(editor, drawing.id, { color: '#00FF00', ...patch })).toBe(false);
  expect([listDrawings(KEY), editor.history.undo.length]).toEqual([[drawing], 1]);
});

test('a blank text clears the label of a line but is rejected for a text drawing; a locked drawing can be restyled', () => {
  const editor = createTestEditor();
  const text = addDrawing(editor, { type: 'text', a: createPoint(1, 1), text: 'top' });
  const line = addDrawing(editor, { ...TREND, text: 'old', lock: true });
  expect([text, line].map(({ id }) => applyDrawingPatchIfValid(editor, id, { text: ' \n', w: 3 }))).toEqual([
    false,
    true,
  ]);
  expect(editor.find(line.id)).toMatchObject({ text: '', w: 3 });
});

test('an alert on a line can be switched on and off, warns if the line has ended, and is deleted with its drawing', async () => {
  const rules = new Set<string>();
  QZ.alerts = {
    drawAlertOf: (_key: string, id: string) => (rules.has(id) ? { enabled: true } : null),
    addDrawAlert: (_key: string, id: string) => rules.add(id),
    removeDrawAlerts: (_key: string, ids: string[]) => ids.forEach((id) => rules.delete(id)),
  } as unknown as Namespace['alerts'];
  vi.spyOn(store, 'written').mockResolvedValue(true);
  const editor = createTestEditor();
  const [box, ended, ray] = (['rect', 'trend', 'ray'] as const).map(
    (type) => addDrawing(editor, { ...TREND, type }).id,
  );
  // The rectangle can't have an alert. The trend line comes twice, to switch its alert on and off
  // again, and the ray has the same points but doesn't end at the second one.
  for (const id of [box, ended, ended, ray]) toggleDrawingAlert(editor, id ?? '');
  // The confirmation for the ray arrives only after the save, so the test waits for the fourth
  // toast.
  await expect.poll(() => toast).toHaveBeenCalledTimes(4);
  expect(vi.mocked(toast).mock.calls.map(([text, kind]) => [text.slice(0, 24), kind])).toEqual([
    ['Оповещение можно постави', undefined],
    ['Рисунок заканчивается в ', 'alert'],
    ['Оповещение по рисунку вы', undefined],
    ['Оповещение: когда цена п', 'ok'],
  ]);
  expect([...rules]).toEqual([ray]);

  removeDrawing(editor, ray ?? '');
  undoOrRedo(editor, 'undo');
  // Undo brings back the ray but not its alert rule, which was deleted together with the drawing.
  expect([listDrawings(KEY).length, getEnabledDrawingAlert(editor, ray ?? '')]).toEqual([3, null]);
});
