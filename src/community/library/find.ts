/** The list's search: in titles, summaries and tags. */
import { forSearch } from '../../foundation/text/letter-case';
import type { LibraryCard } from '../rules/articles';

export function findArticles<Item extends Pick<LibraryCard, 'title' | 'summary' | 'tags'>>(
  items: readonly Item[],
  typed: string,
): Item[] {
  const wanted = forSearch(typed.trim());
  return items.filter(({ title, summary, tags }) =>
    forSearch([title, summary, ...(tags ?? [])].join(' ')).includes(wanted),
  );
}
