/**
 * Rules for tabs: where an instrument opens, and which tabs are closed. An instrument has at most one tab of its own.
 */
import { uid } from '../../foundation/helpers';
import { keyOf, fitLayoutToCells } from './layouts';
import type { ChartCell, OpenOptions, OpenRequest, WorkspaceTab, TabRow } from './types';

export const MAX_TABS = 16;
export const DEFAULT_TIMEFRAME = '4h';

/**
 * Returns the same key for a coin, whether it is an asset, a quote or from another exchange. Returns null if it has no
 * chart.
 */
export type GetInstrumentKey = (cell: OpenRequest) => string | null;

export function getCurrentTab({ tabs, cur }: TabRow): WorkspaceTab | null {
  return tabs.find(({ id }) => id === cur) ?? null;
}

/**
 * Removes charts that are no longer available, and duplicate tabs of the same instrument. Returns whether anything was
 * removed.
 */
export function prune(row: TabRow, instKey: GetInstrumentKey): boolean {
  const count = (): number => row.tabs.flatMap(({ cells }) => cells).length;
  const before = count();
  const alone = new Set<string | null>();
  row.tabs = row.tabs.filter((tab) => {
    const active = tab.cells[tab.act];
    tab.cells = tab.cells.filter((cell) => instKey(cell) !== null);
    tab.aside = tab.aside?.filter((cell) => cell === null || instKey(cell) !== null);
    tab.act = active ? Math.max(0, tab.cells.indexOf(active)) : 0;
    fitLayoutToCells(tab);
    const [first, second] = tab.cells;
    if (!first || second) return first !== undefined;
    const key = instKey(first);
    return !alone.has(key) && alone.add(key);
  });
  if (!getCurrentTab(row)) row.cur = null;
  return count() !== before;
}

function makeCell({ a, q, cat, tf, type }: OpenRequest): ChartCell {
  return { ...(a ? { a } : { q }), ...(cat && { cat }), tf: tf || DEFAULT_TIMEFRAME, ...(type && { type }) };
}

/** Shows another instrument in the active chart, which keeps its timeframe and type. */
function replaceActive(tab: WorkspaceTab, cell: ChartCell): void {
  const { tf, type } = tab.cells[tab.act] ?? cell;
  tab.cells[tab.act] = { ...cell, tf, type };
}

function turnTo(
  tab: WorkspaceTab,
  cell: ChartCell,
  isSame: (other: ChartCell) => boolean,
  tf: string | undefined,
): void {
  const exact = tab.cells.findIndex((other) => keyOf(other) === keyOf(cell));
  tab.act = exact >= 0 ? exact : tab.cells.findIndex(isSame);
  const shown = tab.cells[tab.act];
  if (!shown) return;
  // An asset adds its average price and its trades to the chart. A quote has nothing to add, so the cell keeps its
  // content.
  if (cell.a) {
    shown.a = cell.a;
    delete shown.q;
  }
  Object.assign(shown, { cat: cell.cat }, tf && { tf });
}

/**
 * Opens an instrument. Returns "cell" if only the active chart of the current tab changed, "tab" if another tab became
 * current, and null if the instrument has no chart.
 */
export function openInTabs(
  row: TabRow,
  request: OpenRequest,
  how: OpenOptions,
  instKey: GetInstrumentKey,
): 'cell' | 'tab' | null {
  const cell = makeCell(request);
  const key = instKey(cell);
  if (key === null) return null;
  const isSame = (other: ChartCell): boolean => instKey(other) === key;
  const here = how.here ? getCurrentTab(row) : null;
  const showing = row.tabs.filter((tab) => tab !== here && tab.cells.some(isSame));
  let tab = showing.find(({ cells }) => cells.length === 1) ?? showing[0];

  if (here) {
    if (here.cells.length > 1 || tab?.cells.length !== 1) {
      replaceActive(here, cell);
      return 'cell';
    }
  } else if (tab) turnTo(tab, cell, isSame, how.tf ? request.tf : undefined);
  else {
    tab = { id: uid(), lay: '1', cells: [cell], act: 0 };
    row.tabs = [...row.tabs, tab].slice(-MAX_TABS);
  }
  row.cur = tab.id;
  return 'tab';
}

/** Closes a tab. The next tab becomes current, or else the previous one, or else the diary. */
export function closeTab(row: TabRow, id: string): boolean {
  const at = row.tabs.findIndex((tab) => tab.id === id);
  if (at < 0) return false;
  row.tabs.splice(at, 1);
  if (row.cur === id) row.cur = (row.tabs[at] ?? row.tabs.at(-1))?.id ?? null;
  return true;
}

/** Returns the chart cells that a change would remove, without changing the row. */
export function findRemovedCells(row: TabRow, change: (row: TabRow) => unknown): ChartCell[] {
  const own = new Map<ChartCell, ChartCell>();
  const copyOf = (cell: ChartCell): ChartCell => {
    const copy = { ...cell };
    own.set(copy, cell);
    return copy;
  };
  const copy = { cur: row.cur, tabs: row.tabs.map((tab) => ({ ...tab, cells: tab.cells.map(copyOf) })) };
  change(copy);
  for (const cell of copy.tabs.flatMap(({ cells }) => cells)) own.delete(cell);
  return [...own.values()];
}

/** Returns the next or previous tab. After the last one comes the diary, whose id is null. */
export function getNeighbourTab({ tabs, cur }: TabRow, step: 1 | -1): string | null {
  const round = [null, ...tabs.map(({ id }) => id)];
  return round.at((round.indexOf(cur) + step) % round.length) ?? null;
}
