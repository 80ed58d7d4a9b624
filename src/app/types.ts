/** The app shell, as the folders below see it through `QZ.app`. */
import type { QuoteItem } from '../market/types';
import type { State } from './state';

export interface AppShell extends State {
  /** The Windows window is hidden or minimised. */
  background(): boolean;
  quoteList(): QuoteItem[];
  renderShell(): void;
  rerender(): void;
  save(): void;
  afterDataChange(): void;
}
