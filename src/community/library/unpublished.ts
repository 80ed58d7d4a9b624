/** An article that was taken back can't be read without a connection either. */
import { isOlderThan } from '../../foundation/time/age';
import { DAY } from '../../foundation/time/durations';
import type { Pager } from '../kit/pager';
import type { LibraryCard } from '../rules/articles';
import { get, list } from './client';
import { getCachedArticles } from './offline-cache';
import { syncCachedPictures } from './pictures';

/** The plain list from its beginning. */
type Read = Pick<Pager<LibraryCard>, 'items' | 'next'>;

/** When the list was last read as far as the kept articles go. */
let readOnAt: number | null = null;

/**
 * The kept articles that the list hasn't named: it should have named those that it has passed. The pinned ones come first,
 * then the newest. A kept one may have been pinned or let go since, so only where the pinned ones have ended is anything known.
 */
function unnamed({ items, next }: Read): { passed: string[]; ahead: string[] } {
  const named = new Set(items.map(({ id }) => id));
  const last = items.at(-1);
  const isPassed = ({ at = '' }): boolean => next === null || (!last?.pinned && at > (last?.at ?? '~'));
  const missing = getCachedArticles().filter(({ id }) => !named.has(id));
  const ids = (passed: boolean): string[] => missing.flatMap((one) => (isPassed(one) === passed ? one.id : []));
  return { passed: ids(true), ahead: ids(false) };
}

/** Once a day the list is read on for those that nobody scrolls to. */
async function readOn(read: Read): Promise<Read> {
  if (!isOlderThan(readOnAt, DAY)) return read;
  let { items, next } = read;
  while (next && unnamed({ items, next }).ahead.length > 0) {
    const page = await list({ cursor: next }).catch(() => null);
    if (!page?.items?.length) return { items, next };
    items = [...items, ...page.items];
    next = page.next ?? null;
  }
  if (next !== read.next) readOnAt = Date.now();
  return { items, next };
}

/** It may have moved from one page to another while the list was read, so each is asked for once more. */
export async function purgeUnpublishedArticles(read: Read): Promise<void> {
  const { passed } = unnamed(await readOn(read));
  for (const id of passed) await get(id).catch(() => {});
  if (passed.length > 0) await syncCachedPictures();
}
