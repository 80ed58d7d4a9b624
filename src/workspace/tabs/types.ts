import type { PriceType } from '../../charts/model/types';
import type { QuoteItem } from '../../market/types';

/** What is asked to be shown: an asset of the open portfolio, or any quoted instrument. */
export interface OpenRequest {
  a?: string;
  q?: QuoteItem;
  /** The category from which the asset was opened. */
  cat?: string;
  tf?: string;
  type?: PriceType;
}

export interface OpenOptions {
  /** In place of the active chart. */
  here?: boolean;
  /** In the instrument's own tab, which is where it goes anyway without `here`. */
  newTab?: boolean;
  /** A tab that shows the instrument already takes the request's timeframe. */
  tf?: boolean;
}

/** One chart of a tab. It has either `a` or `q`. */
export interface ChartCell extends OpenRequest {
  tf: string;
}

export type LayoutId = '1' | '2h' | '2v' | '3' | '4';

export interface WorkspaceTab {
  id: string;
  lay: LayoutId;
  cells: ChartCell[];
  /** The cell that the bar, the tools and the side panel work on. */
  act: number;
  /** What a smaller layout leaves out, each in its place among those that are shown: these are null. */
  aside?: (ChartCell | null)[] | undefined;
}

export interface TabRow {
  tabs: WorkspaceTab[];
  /** Null: the diary shows. */
  cur: string | null;
}

export type SidePanelMode = 'asset' | 'list' | 'port' | 'voice' | 'off';

export const PORT_GROUPS = [
  ['none', 'Без группировки'],
  ['cat', 'По категориям'],
  ['gain', 'По результату с покупки'],
  ['day', 'По изменению за день'],
] as const;

/** The head of the price column sorts by "price" besides. */
export const PORT_SORTS = [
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
  /** The side panel stands left of the charts. */
  left: boolean;
  /** In pixels; without it the usual width. */
  sideW?: number;
  portGroup?: string;
  portSort?: string;
  portDir?: 'asc';
  /** Demo trading is on. */
  trade: boolean;
}
