import { isOlderThan } from '../../foundation/time/age';
import { DAY } from '../../foundation/time/durations';
import type { Pager } from '../kit/pager';
import type { LibraryCard } from '../rules/articles';
import { fetchArticle, fetchArticles } from './client';
import { getCachedArticles } from './offline-cache';
import { syncCachedArticlePictures } from './cached-pictures';

/** The articles loaded so far from the unfiltered list, and the cursor of the next page. */
type LoadedArticles = Pick<Pager<LibraryCard>, 'items' | 'next'>;

/**
 * When `loadRemainingPages` last loaded further pages of the article list successfully, in milliseconds. Null if this
 * hasn't happened since the app started.
 */
let fullyReadAt: number | null = null;

/**
 * Returns the ids of cached articles that are missing in the loaded part of the article list, which is sorted from new
 * to old. `passed` contains the articles that are probably no longer published, because the list is loaded beyond their
 * date or to its end. `ahead` contains the articles that may be on later pages. While only the pinned articles at the
 * top are loaded and more pages follow, `ahead` contains all missing articles.
 */
function findUnlistedArticles({ items, next }: LoadedArticles): { passed: string[]; ahead: string[] } {
  const named = new Set(items.map(({ id }) => id));
  const last = items.at(-1);
  const isPassed = ({ at = '' }): boolean => next === null || (!last?.pinned && at > (last?.at ?? '~'));
  const missing = getCachedArticles().filter(({ id }) => !named.has(id));
  const ids = (passed: boolean): string[] => missing.flatMap((one) => (isPassed(one) === passed ? one.id : []));
  return { passed: ids(true), ahead: ids(false) };
}

/**
 * Loads further pages of the article list, to find out which cached articles are no longer in it. The list is sorted
 * from new to old, so loading stops at articles that are older than the missing ones. Returns all articles loaded so
 * far, even if a request fails. Returns `loaded` unchanged if further pages were already loaded within the last day.
 */
async function loadRemainingPages(loaded: LoadedArticles): Promise<LoadedArticles> {
  if (!isOlderThan(fullyReadAt, DAY)) return loaded;
  let { items, next } = loaded;
  while (next && findUnlistedArticles({ items, next }).ahead.length > 0) {
    const page = await fetchArticles({ cursor: next }).catch(() => null);
    if (!page?.items?.length) return { items, next };
    items = [...items, ...page.items];
    next = page.next ?? null;
  }
  if (next !== loaded.next) fullyReadAt = Date.now();
  return { items, next };
}

/**
 * Removes cached articles that are no longer published. An article that is missing in the list is fetched to be sure,
 * because it may have moved to another page while the list was being read. Fetching an unpublished article removes it
 * from the cache.
 */
export async function purgeUnpublishedArticlesFromCache(loaded: LoadedArticles): Promise<void> {
  const { passed } = findUnlistedArticles(await loadRemainingPages(loaded));
  for (const id of passed) await fetchArticle(id).catch(() => {});
  if (passed.length > 0) await syncCachedArticlePictures();
}
