/** An article that was taken back can't be read without a connection either. */
import type { Pager } from '../kit/pager';
import type { LibraryCard } from '../rules/articles';
import { get } from './client';
import { keptArticles } from './copy';
import { keepPictures } from './pictures';

/** The plain list from its beginning. */
type Read = Pick<Pager<LibraryCard>, 'items' | 'next'>;

/**
 * Those that the list should have named as far as it was read. The pinned ones come first, then the newest. A kept one may
 * have been pinned or let go since, so only where the pinned ones have ended is anything known.
 */
function unnamed({ items, next }: Read): string[] {
  const named = new Set(items.map(({ id }) => id));
  const last = items.at(-1);
  const isPassed = ({ at = '' }): boolean => next === null || (!last?.pinned && at > (last?.at ?? '~'));
  return keptArticles().flatMap((article) => (isPassed(article) && !named.has(article.id) ? article.id : []));
}

/** It may have moved from one page to another while the list was read, so each is asked for once more. */
export async function forgetTakenBack(list: Read): Promise<void> {
  const missing = unnamed(list);
  for (const id of missing) await get(id).catch(() => {});
  if (missing.length > 0) await keepPictures();
}
