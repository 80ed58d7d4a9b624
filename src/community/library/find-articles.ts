/** Searches the titles, summaries and tags of articles. */
import { normalizeForSearch } from '../../foundation/text/letter-case';
import type { LibraryCard } from '../rules/articles';

export function findArticles<Item extends Pick<LibraryCard, 'title' | 'summary' | 'tags'>>(
  items: readonly Item[],
  query: string,
): Item[] {
  const wanted = normalizeForSearch(query.trim());
  return items.filter(({ title, summary, tags }) =>
    normalizeForSearch([title, summary, ...(tags ?? [])].join(' ')).includes(wanted),
  );
}
