/** The app shell, as the folders below see it through `QZ.app`. */
import type { LiveView, PriceTable } from '../diary/types';
import type { MarketKey, QuoteEntry, QuoteItem, TvQuote } from '../market/types';

export interface AppShell {
  version: string;
  /** Null before the first one and for an empty diary. */
  live: LiveView | null;
  prices: PriceTable;
  quotes: Record<MarketKey, QuoteEntry | undefined>;
  /** By ticker; those of Yahoo Finance by "YF:" and the symbol. */
  tvq: Record<string, TvQuote | undefined>;
  /** The page is hidden on Android, the loops wait. */
  paused: boolean;
  /** The Windows window is hidden or minimised. */
  background(): boolean;
  quoteList(): QuoteItem[];
  renderShell(): void;
  rerender(): void;
  save(): void;
  afterDataChange(): void;
}
