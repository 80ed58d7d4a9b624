/** Reads the stored state of the workspace, which may be old or damaged. */
import { createUniqueId } from '../../foundation/helpers';
import { isRecord } from '../../foundation/type-guards';
import type { QuoteItem } from '../../market/types';
import { findTabLayout, MAX_CHARTS_PER_TAB } from './tab-layouts';
import { MAX_TABS, DEFAULT_TIMEFRAME } from './tab-rules';
import {
  type ChartCell,
  PORTFOLIO_GROUPINGS,
  PORTFOLIO_SORTINGS,
  type SidePanelMode,
  type WorkspaceTab,
  type WorkspaceState,
} from './types';

const isText = (value: unknown): value is string => typeof value === 'string';

/**
 * Reads a stored quote, or returns null if it has no symbol. Values of an unexpected type are left out, because the
 * quote is used in markup and requests.
 */
export function parseStoredQuote(stored: unknown): QuoteItem | null {
  if (!isRecord(stored) || !isText(stored['sym'])) return null;
  const item: QuoteItem = { src: '', sym: stored['sym'], name: '' };
  for (const field of ['src', 'name', 'sub', 'sub2', 'type', 'yf', 'cur', 'logo'] as const) {
    const value = stored[field];
    if (isText(value)) item[field] = value;
  }
  if (Array.isArray(stored['alt'])) item.alt = stored['alt'].filter(isText);
  if (stored['tr'] === true) item.tr = true;
  return item;
}

function parseCell(stored: unknown): ChartCell[] {
  if (!isRecord(stored)) return [];
  const { a, cat, tf, type } = stored;
  const q = parseStoredQuote(stored['q']);
  const shown = isText(a) && a ? { a } : q && { q };
  if (!shown) return [];
  // Earlier versions had charts whose candles consisted of a number of trades, for example "T100". They now show
  // one-second candles.
  const cell: ChartCell = { ...shown, tf: isText(tf) ? tf.replace(/^T\d+$/, '1s') : DEFAULT_TIMEFRAME };
  if (isText(cat)) cell.cat = cat;
  if (type === 'line' || type === 'candles') cell.type = type;
  return [cell];
}

function parseTabs(stored: readonly unknown[]): WorkspaceTab[] {
  const tabs: WorkspaceTab[] = [];
  for (const { id, lay, cells: listed } of stored.slice(0, MAX_TABS).filter(isRecord)) {
    const cells = Array.isArray(listed) ? listed.flatMap(parseCell).slice(0, MAX_CHARTS_PER_TAB) : [];
    const storedId = isText(id) || typeof id === 'number' ? String(id) : '';
    const isIdFree = storedId !== '' && !tabs.some((tab) => tab.id === storedId);
    if (cells.length > 0)
      tabs.push({ id: isIdFree ? storedId : createUniqueId(), lay: findTabLayout(lay)?.id ?? '1', cells, act: 0 });
  }
  return tabs;
}

function parseSidePanelMode(stored: unknown, isDesktopApp: boolean): SidePanelMode {
  if (stored === 'off' || stored === 'port' || stored === 'voice') return stored;
  return isDesktopApp || stored === 'list' || stored === 'alerts' ? 'list' : 'asset';
}

export function parseWorkspaceState(stored: unknown, isDesktopApp: boolean): WorkspaceState {
  const record = isRecord(stored) && Array.isArray(stored['tabs']) ? stored : {};
  const { tabs, side, left, trade, portGroup, portSort, portDir, sideW } = record;
  const sort = portSort === 'day' ? 'dayPct' : portSort;
  return {
    tabs: Array.isArray(tabs) ? parseTabs(tabs) : [],
    cur: null,
    side: parseSidePanelMode(side, isDesktopApp),
    left: left === true,
    trade: trade === true,
    portGroup: PORTFOLIO_GROUPINGS.find(([id]) => id === portGroup)?.[0],
    portSort: sort === 'price' ? sort : PORTFOLIO_SORTINGS.find(([id]) => id === sort)?.[0],
    portDir: portDir === 'asc' ? portDir : undefined,
    sideW: typeof sideW === 'number' && sideW >= 220 && sideW <= 900 ? Math.round(sideW) : undefined,
  };
}
