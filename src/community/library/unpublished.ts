/** Removes articles from the offline cache that are no longer published. */
import { isOlderThan } from '../../foundation/time/age';
import { DAY } from '../../foundation/time/durations';
import type { Pager } from '../kit/pager';
import type { LibraryCard } from '../rules/articles';
import { get, list } from './client';
import { getCachedArticles } from './offline-cache';
import { syncCachedPictures } from './pictures';

/** The articles loaded so far from the unfiltered list, and the cursor of the next page. */
type Read = Pick<Pager<LibraryCard>, 'items' | 'next'>;

/** When the list was last read as far as the cached articles reach, in milliseconds. */
let readOnAt: number | null = null;

/**
 * The cached articles that the loaded part of the list doesn't contain. `passed` should have been in it, because the
 * list is sorted by date; `ahead` may follow on later pages. Pinned articles come first in the list. Until all of them
 * are loaded, every article may still follow, because it may have been pinned or unpinned since it was cached.
 */
function unnamed({ items, next }: Read): { passed: string[]; ahead: string[] } {
  const named = new Set(items.map(({ id }) => id));
  const last = items.at(-1);
  const isPassed = ({ at = '' }): boolean => next === null || (!last?.pinned && at > (last?.at ?? '~'));
  const missing = getCachedArticles().filter(({ id }) => !named.has(id));
  const ids = (passed: boolean): string[] => missing.flatMap((one) => (isPassed(one) === passed ? one.id : []));
  return { passed: ids(true), ahead: ids(false) };
}

/** Loads the rest of the list once a day, because few users scroll that far. */
async function readOn(loaded: Read): Promise<Read> {
  if (!isOlderThan(readOnAt, DAY)) return loaded;
  let { items, next } = loaded;
  while (next && unnamed({ items, next }).ahead.length > 0) {
    const page = await list({ cursor: next }).catch(() => null);
    if (!page?.items?.length) return { items, next };
    items = [...items, ...page.items];
    next = page.next ?? null;
  }
  if (next !== loaded.next) readOnAt = Date.now();
  return { items, next };
}

/**
 * Fetches each missing article to be sure, because it may have moved to another page while the list was being read.
 * Fetching an unpublished article removes it from the cache.
 */
export async function purgeUnpublishedArticles(loaded: Read): Promise<void> {
  const { passed } = unnamed(await readOn(loaded));
  for (const id of passed) await get(id).catch(() => {});
  if (passed.length > 0) await syncCachedPictures();
}
