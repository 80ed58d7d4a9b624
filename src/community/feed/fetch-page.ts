/** Fetches a page of posts about one coin. If the server can't filter by coin, the posts are filtered here. */
import { server } from '../../account/server';
import { createCoinMatcher, type CoinSearchTerms } from '../rules/about-coin';
import type { FeedKind, FeedItem, PageOfRecords } from '../rules/records';

/** Without the server's filter, pages are fetched until this many posts are found, or this many pages were read. */
const ENOUGH = 8;
const MOST_PAGES = 8;

export async function fetchFeedPage(
  feed: FeedKind,
  coin: CoinSearchTerms | null,
  cursor: string | null,
): Promise<PageOfRecords<FeedItem>> {
  if (!coin) return server.feed(feed, cursor);
  const offered = server.featuresNow();
  const speaksOfIt = createCoinMatcher(coin);
  if (!offered || offered.voiceAbout) {
    const page = await server.feed<PageOfRecords<FeedItem>>(feed, cursor, null, coin.words.join(','));
    return offered ? page : { ...page, items: page.items?.filter(speaksOfIt) ?? [] };
  }

  const items: FeedItem[] = [];
  let next = cursor;
  for (let asked = 0; asked < MOST_PAGES && items.length < ENOUGH; asked++) {
    const page = await server.feed<PageOfRecords<FeedItem>>(feed, next);
    items.push(...(page.items?.filter(speaksOfIt) ?? []));
    next = page.next || null;
    if (!next) break;
  }
  return { items, next };
}
