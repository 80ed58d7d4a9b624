/** The layouts of a tab with one to four charts, and what happens to the charts when the layout changes. */
import { DEFAULT_EXCHANGE } from '../../market/exchanges/exchanges';
import { CHART_TIMEFRAMES } from '../../market/bars/timeframes';
import type { ChartCell, LayoutId, OpenInstrumentRequest, WorkspaceTab } from './types';

export interface TabLayout {
  id: LayoutId;
  cells: number;
  name: string;
}

export const MAX_CHARTS_PER_TAB = 4;

export const TAB_LAYOUTS: readonly TabLayout[] = [
  { id: '1', cells: 1, name: 'Один график' },
  { id: '2h', cells: 2, name: 'Два рядом' },
  { id: '2v', cells: 2, name: 'Два друг над другом' },
  { id: '3', cells: 3, name: 'Три графика' },
  { id: '4', cells: 4, name: 'Четыре графика' },
];

export function findTabLayout(id: unknown): TabLayout | null {
  return TAB_LAYOUTS.find((layout) => layout.id === id) ?? null;
}

/**
 * Returns a key for what a chart shows. Two charts have the same key only if they show the same asset, or the same
 * symbol from the same data source.
 */
export function getAssetOrQuoteKey({ a, q }: OpenInstrumentRequest): string {
  return a ? `a:${a}` : `q:${q?.src || DEFAULT_EXCHANGE}:${q?.sym}`;
}

/**
 * Creates a cell with the instrument of `sourceCell` and the next timeframe in which the tab doesn't show this
 * instrument yet.
 */
function createNextCell(tab: WorkspaceTab, sourceCell: ChartCell): ChartCell {
  const used = new Set(
    tab.cells.filter((cell) => getAssetOrQuoteKey(cell) === getAssetOrQuoteKey(sourceCell)).map(({ tf }) => tf),
  );
  const after = CHART_TIMEFRAMES.findIndex((tf) => tf === sourceCell.tf) + 1;
  const timeframes = [...CHART_TIMEFRAMES.slice(after), ...CHART_TIMEFRAMES.slice(0, after)];
  return { ...sourceCell, tf: timeframes.find((tf) => !used.has(tf)) ?? sourceCell.tf };
}

/** Returns all cells in their order, including those that are hidden because the layout is too small. */
function getAllCells({ cells, aside = [] }: WorkspaceTab): ChartCell[] {
  const shown = [...cells];
  return [...aside.flatMap((cell) => cell ?? shown.shift() ?? []), ...shown];
}

/**
 * Adds or hides cells until the tab has as many as its layout. The active cell always stays visible. A larger layout
 * first shows hidden cells again and then adds new ones.
 */
export function fitChartsToTabLayout(tab: WorkspaceTab): void {
  const count = findTabLayout(tab.lay)?.cells ?? 1;
  const active = tab.cells[tab.act] ?? tab.cells[0];
  if (!active) return;
  const all = getAllCells(tab);
  const shown = [...new Set([active, ...tab.cells, ...all])].slice(0, count);
  tab.cells = all.filter((cell) => shown.includes(cell));
  tab.aside = all.length > count ? all.map((cell) => (shown.includes(cell) ? null : cell)) : undefined;
  while (tab.cells.length < count) tab.cells.push(createNextCell(tab, active));
  tab.act = tab.cells.indexOf(active);
}

export function shrinkTabLayoutToChartCount(tab: WorkspaceTab): void {
  const { length } = tab.cells;
  if (length < (findTabLayout(tab.lay)?.cells ?? 1)) tab.lay = length >= 3 ? '3' : length === 2 ? '2h' : '1';
}

export function removeChartFromTab(tab: WorkspaceTab, index: number): void {
  if (tab.cells.length < 2) return;
  tab.cells.splice(index, 1);
  tab.act = Math.min(tab.act > index ? tab.act - 1 : tab.act, tab.cells.length - 1);
  shrinkTabLayoutToChartCount(tab);
}
