/*
 * Checks how the stored pane layout turns into pixel heights and value ranges, and how dragging
 * changes it. Each test opens a diary with stored settings, calls the layout functions with a
 * chart state, and reads the result back through the getters or the settings. The expected numbers
 * follow from the limits in those functions, so a changed limit there needs new numbers here.
 */
import { expect, it } from 'vitest';
import type { ChartLayout } from '../model/types';
import { createStudyHost, openTestDiary } from './fixture';
import {
  getCustomPaneValueRange,
  getPaneValueAtY,
  computePaneGeometry,
  computeIndicatorPanesHeight,
  resetPaneScale,
  resizePanes,
  scalePaneValues,
  setPaneLayout,
} from './pane-layout';

const { key } = createStudyHost();

function chartWith(chartStudies: string[], stored: unknown, paneH: number) {
  const diary = openTestDiary({ chartStudies, chartPaneLayout: { [key]: stored } });
  const layout = { padT: 30, plotH: 370, paneH } as ChartLayout;
  const heights = (): number[] => computePaneGeometry(key, layout).map(({ height }) => Number(height.toFixed(1)));
  return { ...diary, host: createStudyHost({ layout }), heights };
}

it.each([
  [['sma20', 'volume'], {}, 0],
  [['rsi'], {}, 98],
  [['rsi', 'macd', 'atr', 'obv'], { ratio: '0.2' }, 305],
  [['rsi'], { ratio: 0.88 }, 435],
  [['rsi', 'macd'], { ratio: 0.08 }, 96],
  [['rsi'], 'damaged', 98],
])('the panes of %j with the layout %j take %i of 600 px', (ids, stored, height) => {
  // Of 600 pixels 545 are available. One pane takes 18%, which is 98. The ratio '0.2' is a string
  // and is ignored, so four panes take the maximum of 56%, or 305. The ratio 0.88 is limited to
  // 435, which leaves 110 for the prices, and 0.08 is raised to 48 for each pane.
  chartWith(ids, stored, 0);
  expect(computeIndicatorPanesHeight(key, 600, 30, 25)).toBe(height);
});

it('panes share the height by their weights, and the weights of panes that are not shown are kept', () => {
  const {
    host: studyState,
    heights,
    settings,
  } = chartWith(['rsi', 'macd'], { weights: { rsi: 10, macd: 2, atr: 4 } }, 200);
  // Each pane gets 38 pixels first. The remaining 124 are divided 10 to 2, which gives 141.3 and
  // 58.7.
  expect(heights()).toEqual([141.3, 58.7]);
  resizePanes(studyState, 1, -41.33, null, false);
  expect(heights()).toEqual([100, 100]);
  resizePanes(studyState, 1, 500, null, false);
  // The lower pane's weight falls below the minimum of 0.05, which is used instead: 38 + 124 ×
  // 0.05 / 10.05 is 38.6.
  expect(heights()).toEqual([161.4, 38.6]);
  expect(settings.chartPaneLayout).toMatchObject({ [key]: { weights: { rsi: 10, atr: 4 } } });
  // The border above the first pane changes the ratio: (200 + 85) / (370 + 200) is 0.5.
  expect(resizePanes(studyState, 0, -85, null, false)).toMatchObject({ ratio: 0.5 });
});

it('the scale of a pane can be zoomed around its middle, within limits, until it is reset', () => {
  const { host: studyState, saves } = chartWith(['rsi'], { ranges: { rsi: { lo: 5, hi: 5 } } }, 100);
  expect(getCustomPaneValueRange(key, 'rsi')).toBeNull();
  studyState.paneScales.set('rsi', { lo: 0, hi: 100, top: 400, height: 100 });
  expect([getPaneValueAtY(studyState, 425)?.v, getPaneValueAtY(studyState, 399)]).toEqual([75, null]);
  scalePaneValues(studyState, 450, 1e6, false);
  expect(getCustomPaneValueRange(key, 'rsi')?.hi).toBeCloseTo(50 + 50 * Math.exp(1.5));
  // Zooming in stops once the range would be too narrow for its middle of 50, so the limits never
  // meet.
  for (let turn = 0; turn < 100; turn++) scalePaneValues(studyState, 450, -1e6, false);
  expect(getCustomPaneValueRange(key, 'rsi')?.hi).toBeGreaterThan(50);
  expect(saves).not.toHaveBeenCalled();
  resetPaneScale(studyState, 450);
  expect(getCustomPaneValueRange(key, 'rsi')).toBeNull();
  expect(saves).toHaveBeenCalled();
});

it('the layouts of 120 instruments are kept, always with the one that was just saved', () => {
  const others = Array.from({ length: 120 }, (_, index) => [`tv:${index}`, {}]);
  const { settings } = openTestDiary({ chartPaneLayout: Object.fromEntries([[key, {}], ...others]) });
  const kept = (): string[] => Object.keys(settings.chartPaneLayout as object);
  setPaneLayout(createStudyHost(), { ratio: 0.3 }, true);
  // The oldest other entry, 'tv:0', was dropped; the saved instrument stays, although it was
  // stored first.
  expect([kept().length, ...kept().slice(0, 2)]).toEqual([120, key, 'tv:1']);
  setPaneLayout({ ...createStudyHost(), key: 'tv:new' }, {}, true);
  expect([kept().length, kept()[0]]).toEqual([120, 'tv:1']);
});
