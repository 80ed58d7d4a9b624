import { engine } from '../diary/engine';
import type { QuoteItem } from '../market/types';

export function quoteList(): QuoteItem[] {
  return (engine.get()?.settings.quotes ?? []) as QuoteItem[];
}
