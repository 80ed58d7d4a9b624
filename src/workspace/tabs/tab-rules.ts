/**
 * Rules for tabs: where an instrument opens, and which tabs are closed. An instrument has at most one tab of its own.
 */
import { createUniqueId } from '../../foundation/helpers';
import { getAssetOrQuoteKey, shrinkTabLayoutToChartCount } from './tab-layouts';
import type { ChartCell, OpenInstrumentOptions, OpenInstrumentRequest, WorkspaceTab, TabRow } from './types';

export const MAX_TABS = 16;
export const DEFAULT_TIMEFRAME = '4h';

/**
 * Returns the key by which instruments are compared. A coin has the same key whether it is opened as an asset of the
 * portfolio or from a list of quotes, and on whichever exchange. Returns null if the instrument has no chart.
 */
export type GetInstrumentKey = (cell: OpenInstrumentRequest) => string | null;

export function getCurrentTab({ tabs, cur }: TabRow): WorkspaceTab | null {
  return tabs.find(({ id }) => id === cur) ?? null;
}

/**
 * Removes charts that are no longer available, and duplicate tabs of the same instrument. Returns whether the tabs must
 * be saved again.
 */
export function removeUnavailableChartsAndDuplicateTabs(tabRow: TabRow, getInstrumentKey: GetInstrumentKey): boolean {
  const count = (): number => tabRow.tabs.flatMap(({ cells }) => cells).length;
  const before = count();
  const singleInstruments = new Set<string | null>();
  tabRow.tabs = tabRow.tabs.filter((tab) => {
    const active = tab.cells[tab.act];
    tab.cells = tab.cells.filter((cell) => getInstrumentKey(cell) !== null);
    tab.aside = tab.aside?.filter((cell) => cell === null || getInstrumentKey(cell) !== null);
    tab.act = active ? Math.max(0, tab.cells.indexOf(active)) : 0;
    shrinkTabLayoutToChartCount(tab);
    const [first, second] = tab.cells;
    if (!first || second) return first !== undefined;
    const key = getInstrumentKey(first);
    return !singleInstruments.has(key) && singleInstruments.add(key);
  });
  if (!getCurrentTab(tabRow)) tabRow.cur = null;
  return count() !== before;
}

function createCell({ a, q, cat, tf, type }: OpenInstrumentRequest): ChartCell {
  return { ...(a ? { a } : { q }), ...(cat && { cat }), tf: tf || DEFAULT_TIMEFRAME, ...(type && { type }) };
}

/** Shows another instrument in the active chart, which keeps its timeframe and type. */
function replaceActiveCell(tab: WorkspaceTab, cell: ChartCell): void {
  const { tf, type } = tab.cells[tab.act] ?? cell;
  tab.cells[tab.act] = { ...cell, tf, type };
}

function showExistingCell(
  tab: WorkspaceTab,
  cell: ChartCell,
  isSame: (other: ChartCell) => boolean,
  tf: string | undefined,
): void {
  const exact = tab.cells.findIndex((other) => getAssetOrQuoteKey(other) === getAssetOrQuoteKey(cell));
  tab.act = exact >= 0 ? exact : tab.cells.findIndex(isSame);
  const shown = tab.cells[tab.act];
  if (!shown) return;
  // The chart already shows this instrument. If it is opened as an asset, the chart also gets the asset's average price
  // and trades. If it is opened as a quote, the chart keeps what it shows.
  if (cell.a) {
    shown.a = cell.a;
    delete shown.q;
  }
  Object.assign(shown, { cat: cell.cat }, tf && { tf });
}

/**
 * Opens an instrument. Returns "cell" if it has replaced the one in the active chart, "tab" if a new or existing tab
 * shows it, and null if the instrument has no chart.
 */
export function openInstrumentInTabs(
  tabRow: TabRow,
  request: OpenInstrumentRequest,
  options: OpenInstrumentOptions,
  getInstrumentKey: GetInstrumentKey,
): 'cell' | 'tab' | null {
  const cell = createCell(request);
  const key = getInstrumentKey(cell);
  if (key === null) return null;
  const isSame = (other: ChartCell): boolean => getInstrumentKey(other) === key;
  const currentTab = options.here ? getCurrentTab(tabRow) : null;
  const tabsWithInstrument = tabRow.tabs.filter((tab) => tab !== currentTab && tab.cells.some(isSame));
  let tab = tabsWithInstrument.find(({ cells }) => cells.length === 1) ?? tabsWithInstrument[0];

  if (currentTab) {
    if (currentTab.cells.length > 1 || tab?.cells.length !== 1) {
      replaceActiveCell(currentTab, cell);
      return 'cell';
    }
  } else if (tab) showExistingCell(tab, cell, isSame, options.tf ? request.tf : undefined);
  else {
    tab = { id: createUniqueId(), lay: '1', cells: [cell], act: 0 };
    tabRow.tabs = [...tabRow.tabs, tab].slice(-MAX_TABS);
  }
  tabRow.cur = tab.id;
  return 'tab';
}

/**
 * Closes a tab and returns whether it existed. If it was the current one, the next tab becomes current, or else the
 * previous one, or else the diary.
 */
export function closeTab(tabRow: TabRow, id: string): boolean {
  const index = tabRow.tabs.findIndex((tab) => tab.id === id);
  if (index < 0) return false;
  tabRow.tabs.splice(index, 1);
  if (tabRow.cur === id) tabRow.cur = (tabRow.tabs[index] ?? tabRow.tabs.at(-1))?.id ?? null;
  return true;
}

/** Returns the chart cells that a change would remove or hide. The change is tried on a copy of the tabs. */
export function listChartsRemovedByChange(tabRow: TabRow, change: (tabRow: TabRow) => unknown): ChartCell[] {
  const originalCells = new Map<ChartCell, ChartCell>();
  const copyOf = (cell: ChartCell): ChartCell => {
    const copy = { ...cell };
    originalCells.set(copy, cell);
    return copy;
  };
  const copy = { cur: tabRow.cur, tabs: tabRow.tabs.map((tab) => ({ ...tab, cells: tab.cells.map(copyOf) })) };
  change(copy);
  for (const cell of copy.tabs.flatMap(({ cells }) => cells)) originalCells.delete(cell);
  return [...originalCells.values()];
}

/**
 * Returns the id of the next or previous tab. The diary, whose id is null, is between the last tab and the first one.
 */
export function getNeighbourTabIdOrDiary({ tabs, cur }: TabRow, step: 1 | -1): string | null {
  const order = [null, ...tabs.map(({ id }) => id)];
  return order.at((order.indexOf(cur) + step) % order.length) ?? null;
}
