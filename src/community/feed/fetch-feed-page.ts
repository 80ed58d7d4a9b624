/**
 * Fetches a page of posts: all posts of a feed, or those about one coin. If the server can't filter by coin, the posts
 * are filtered here.
 */
import { server } from '../../account/server';
import { createCoinMatcher, type CoinSearchTerms } from '../rules/coin-search-terms';
import type { FeedKind, FeedItem, PageOfRecords } from '../rules/records';

/**
 * If the server can't filter by coin, further pages are fetched until this many posts about the coin are found or
 * `MAX_PAGES` is reached.
 */
const ENOUGH_RECORDS = 8;
/** If the server can't filter by coin, at most this many of its pages are searched for each page of results. */
const MAX_PAGES = 8;

export async function fetchFeedPage(
  feed: FeedKind,
  coin: CoinSearchTerms | null,
  cursor: string | null,
): Promise<PageOfRecords<FeedItem>> {
  if (!coin) return server.feed(feed, cursor);
  const features = server.featuresNow();
  const isAboutCoin = createCoinMatcher(coin);
  if (!features || features.voiceAbout) {
    const page = await server.feed<PageOfRecords<FeedItem>>(feed, cursor, null, coin.words.join(','));
    return features ? page : { ...page, items: page.items?.filter(isAboutCoin) ?? [] };
  }

  const items: FeedItem[] = [];
  let next = cursor;
  for (let pageCount = 0; pageCount < MAX_PAGES && items.length < ENOUGH_RECORDS; pageCount++) {
    const page = await server.feed<PageOfRecords<FeedItem>>(feed, next);
    items.push(...(page.items?.filter(isAboutCoin) ?? []));
    next = page.next || null;
    if (!next) break;
  }
  return { items, next };
}
