/**
 * Defines the types of the workspace's tabs, charts and side panel, and lists the groupings and sort orders of its
 * portfolio table.
 */
import type { PriceChartType } from '../../charts/model/types';
import type { QuoteItem } from '../../market/types';

/** What to open: an asset of the open portfolio (`a` is its id), or a quoted instrument (`q`). */
export interface OpenInstrumentRequest {
  a?: string;
  q?: QuoteItem;
  /** The category from which the asset was opened. */
  cat?: string;
  tf?: string;
  type?: PriceChartType;
}

export interface OpenInstrumentOptions {
  /**
   * Whether the instrument replaces the one in the active chart. If the current tab has a single chart and the
   * instrument already has a tab of its own, that tab is shown instead.
   */
  here?: boolean;
  /**
   * Has no effect, because an instrument replaces another one only if `here` is set. Callers use it to make this
   * explicit.
   */
  newTab?: boolean;
  /** Whether a tab that already shows the instrument switches to the requested timeframe. */
  tf?: boolean;
}

/** A chart of a tab. It shows either an asset of the portfolio (`a`) or a quoted instrument (`q`). */
export interface ChartCell extends OpenInstrumentRequest {
  tf: string;
}

export type LayoutId = '1' | '2h' | '2v' | '3' | '4';

export interface WorkspaceTab {
  id: string;
  lay: LayoutId;
  cells: ChartCell[];
  /** The index of the active cell, to which the toolbar and the side panel refer. */
  act: number;
  /**
   * All cells of the tab in their order, with null in place of each visible cell. Set only if a smaller layout hides
   * some cells.
   */
  aside?: (ChartCell | null)[] | undefined;
}

export interface TabRow {
  tabs: WorkspaceTab[];
  /** The id of the current tab, or null while the diary is visible. */
  cur: string | null;
}

export type SidePanelMode = 'asset' | 'list' | 'port' | 'voice' | 'off';

export const PORTFOLIO_GROUPINGS = [
  ['none', 'Без группировки'],
  ['cat', 'По категориям'],
  ['gain', 'По результату с покупки'],
  ['day', 'По изменению за день'],
] as const;

/**
 * The sort orders that the user can choose from a list. The table can also be sorted by "price", but only with the
 * column's header.
 */
export const PORTFOLIO_SORTINGS = [
  ['value', 'Стоимость'],
  ['dayPct', 'За день, %'],
  ['dayAbs', 'За день, деньги'],
  ['gainPct', 'С покупки, %'],
  ['gain', 'С покупки, деньги'],
  ['share', 'Доля'],
  ['name', 'Имя'],
] as const;

export interface WorkspaceState extends TabRow {
  side: SidePanelMode;
  /** Whether the side panel is to the left of the charts. */
  left: boolean;
  /** The side panel's width in pixels, if the user changed it. */
  sideW?: number;
  portGroup?: string;
  portSort?: string;
  portDir?: 'asc';
  /** Whether demo trading is on. */
  trade: boolean;
}
