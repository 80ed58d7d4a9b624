/**
 * The heights of the indicator panes and the ranges of values that the user has set. They are stored for each
 * instrument.
 */
import { saveDiaryLater } from '../../app/save';
import { clamp } from '../../foundation/helpers';
import { isPositive, isRecord } from '../../foundation/type-guards';
import { setInstrumentSetting, readNestedSettings, type SettingsRecord } from '../model/chart-settings';
import { formatWithAdaptiveDecimals } from '../model/short-numbers';
import type { ChartLayout, ValueRange } from '../model/types';
import { getStudyKind } from './study-params';
import { getVisibleStudies } from './enabled-studies';
import type { HorizontalBand, ChartStudyState } from './types';

/**
 * The stored layout of an instrument's indicator panes: `ratio` is their part of the chart's height, `weights` divide
 * it among them, and `ranges` are the value ranges that the user has set. Each field can be invalid and is checked when
 * it is read.
 */
export type PaneLayout = Readonly<SettingsRecord>;

export interface PaneGeometry extends HorizontalBand {
  id: string;
}

type PlotHeights = Pick<ChartLayout, 'padT' | 'plotH' | 'paneH'>;

/** The layout of the indicator panes before the user moves one of their borders. */
export interface PaneResizeStart {
  paneLayout: PaneLayout;
  rows: PaneGeometry[];
  layout: PlotHeights;
}

/** If an indicator pane would be less than this number of pixels high, none of the panes is painted. */
export const MIN_PANE_HEIGHT = 32;

/** Returns the visible indicators that have a pane of their own. */
export function getVisiblePaneStudyIds(instrumentKey: string): string[] {
  return getVisibleStudies(instrumentKey).filter((id) => getStudyKind(id) === 'pane');
}

function getPaneLayout(instrumentKey: string): PaneLayout {
  return readNestedSettings(instrumentKey, readNestedSettings('chartPaneLayout'));
}

export function setPaneLayout({ key, chart }: ChartStudyState, layout: PaneLayout, shouldSave: boolean): void {
  setInstrumentSetting('chartPaneLayout', key, layout);
  if (shouldSave) saveDiaryLater();
  chart.draw();
}

/** Returns the total height of the panes in pixels, or 0 if no indicator has a pane. */
export function computeIndicatorPanesHeight(
  instrumentKey: string,
  chartHeight: number,
  topPadding = 30,
  bottomPadding = 25,
): number {
  const count = getVisiblePaneStudyIds(instrumentKey).length;
  if (count === 0) return 0;
  const available = Math.max(0, chartHeight - topPadding - bottomPadding);
  const { ratio } = getPaneLayout(instrumentKey);
  const paneFraction = isPositive(ratio) && ratio < 1 ? ratio : Math.min(0.56, count * 0.18);
  const minPlotHeight = Math.min(110, available * 0.55);
  const minHeight = Math.min(count * 48, available * 0.28);
  return Math.round(clamp(available * paneFraction, minHeight, available - minPlotHeight));
}

/**
 * Returns the minimum height of each pane in pixels. The remaining height is divided among the panes by their weights.
 */
function getMinHeightPerPane(paneH: number, count: number): number {
  return Math.min(38, (paneH / count) * 0.65);
}

export function computePaneGeometry(
  instrumentKey: string,
  { padT: plotTop, plotH: plotHeight, paneH: panesHeight }: PlotHeights,
): PaneGeometry[] {
  const ids = getVisiblePaneStudyIds(instrumentKey);
  const weights = readNestedSettings('weights', getPaneLayout(instrumentKey));
  const weightOf = (id: string): number => {
    const weight = weights[id];
    return isPositive(weight) ? clamp(weight, 0.05, 20) : 1;
  };
  const floor = getMinHeightPerPane(panesHeight, ids.length);
  const perWeight = (panesHeight - floor * ids.length) / ids.reduce((sum, id) => sum + weightOf(id), 0);
  let top = plotTop + plotHeight;
  return ids.map((id) => {
    const row = { id, top, height: floor + perWeight * weightOf(id) };
    top += row.height;
    return row;
  });
}

export function findPaneAt({ key, chart }: ChartStudyState, y: number): PaneGeometry | null {
  const rows = chart.layout ? computePaneGeometry(key, chart.layout) : [];
  return rows.find(({ top, height }) => y >= top && y < top + height) ?? null;
}

export function capturePaneResizeStart({ key, chart: { layout } }: ChartStudyState): PaneResizeStart | null {
  return layout && { paneLayout: getPaneLayout(key), rows: computePaneGeometry(key, layout), layout: { ...layout } };
}

function computeLayoutAfterDrag(
  { paneLayout, rows, layout: { plotH, paneH } }: PaneResizeStart,
  index: number,
  delta: number,
): PaneLayout {
  if (index === 0) return { ...paneLayout, ratio: clamp((paneH - delta) / Math.max(1, plotH + paneH), 0.08, 0.88) };
  const [upper, lower] = [rows[index - 1], rows[index]];
  if (!upper || !lower) return paneLayout;
  const total = upper.height + lower.height;
  const least = Math.min(30, total * 0.2);
  const above = clamp(upper.height + delta, least, total - least);
  const floor = getMinHeightPerPane(paneH, rows.length);
  const spare = (row: PaneGeometry): number =>
    Math.max(0.05, (row === upper ? above : row === lower ? total - above : row.height) - floor);
  const scale = 10 / Math.max(1, ...rows.map(spare));
  const weights = Object.fromEntries(rows.map((row) => [row.id, spare(row) * scale]));
  return { ...paneLayout, weights: { ...readNestedSettings('weights', paneLayout), ...weights } };
}

/**
 * Moves the border above pane `index` down by `dragPixels` from its position in `start`, or from its current position
 * if `start` is missing. Returns the new layout, or null if there are no panes.
 */
export function resizePanes(
  studyState: ChartStudyState,
  index: number,
  dragPixels: number,
  start: PaneResizeStart | null | undefined,
  shouldSave: boolean,
): PaneLayout | null {
  const from = start ?? capturePaneResizeStart(studyState);
  if (!from || from.rows.length === 0) return null;
  const layout = computeLayoutAfterDrag(from, index, dragPixels);
  setPaneLayout(studyState, layout, shouldSave);
  return layout;
}

/** Returns the range of values that the user has set for a pane, or null if the range is automatic. */
export function getCustomPaneValueRange(instrumentKey: string, studyId: string): ValueRange | null {
  const range = readNestedSettings('ranges', getPaneLayout(instrumentKey))[studyId];
  if (!isRecord(range)) return null;
  const { lo, hi } = range;
  return typeof lo === 'number' && typeof hi === 'number' && lo > -1e30 && lo < hi && hi < 1e30 ? { lo, hi } : null;
}

function setPaneValueRange(
  studyState: ChartStudyState,
  id: string,
  range: ValueRange | null,
  shouldSave: boolean,
): void {
  const stored = getPaneLayout(studyState.key);
  const { [id]: _old, ...others } = readNestedSettings('ranges', stored);
  setPaneLayout(studyState, { ...stored, ranges: range ? { ...others, [id]: range } : others }, shouldSave);
}

/**
 * Scales the values of the indicator pane at the vertical position `y`. Dragging down, which is a positive distance,
 * shows a wider range.
 */
export function scalePaneValues(studyState: ChartStudyState, y: number, dragPixels: number, shouldSave: boolean): void {
  const id = findPaneAt(studyState, y)?.id ?? '';
  const scale = studyState.paneScales.get(id);
  if (!scale || !Number.isFinite(dragPixels)) return;
  const mid = (scale.lo + scale.hi) / 2;
  const span = Math.max(1e-10, scale.hi - scale.lo) * Math.exp(clamp(dragPixels * 0.006, -1.5, 1.5));
  if (!(span > Math.max(1, Math.abs(mid)) * 1e-12) || span > 1e29 || Math.abs(mid) > 1e29) return;
  const range = { lo: mid - span / 2, hi: mid + span / 2 };
  // The scale changes at once, because the next pointer event may come before the next frame.
  Object.assign(scale, range);
  setPaneValueRange(studyState, id, range, shouldSave);
}

export function resetPaneScale(studyState: ChartStudyState, y: number): void {
  const pane = findPaneAt(studyState, y);
  if (pane) setPaneValueRange(studyState, pane.id, null, true);
}

/**
 * Returns the indicator's value at a vertical position of the canvas, or null if no indicator pane is painted there.
 */
export function getPaneValueAtY(
  { paneScales }: ChartStudyState,
  y: number,
): { id: string; v: number; text: string } | null {
  for (const [id, { lo, hi, top, height }] of paneScales) {
    if (!(height > 0 && hi > lo) || y < top || y > top + height) continue;
    const v = hi - ((y - top) / height) * (hi - lo);
    return { id, v, text: formatWithAdaptiveDecimals(v) };
  }
  return null;
}
