/**
 * Loads pages of posts and replies. A page begins after the id of the previous page's last row, so every page loads
 * equally fast, and new posts don't shift the pages.
 */
import { Type } from 'typebox';
import {
  createCoinMatcher,
  type CoinSearchTerms,
  MAX_SEARCH_TERMS,
} from '../../../src/community/rules/coin-search-terms';
import type { FeedItem, FeedReply, PageOfRecords } from '../../../src/community/rules/records';
import { createEventLoopYielder } from '../../database/event-loop-yielder';
import type { CommunityServices } from '../services';
import type { PostFilter, FeedRecord } from '../records/feed-record-store';
import { buildCoinSearchQuery } from '../records/search-index';
import { toFeedItem, toFeedReply, type Viewer } from './feed-items';

const POSTS_PER_PAGE = 20;
/** How many posts are read at a time. It is one more than a page holds, to know whether there is a next page. */
const POSTS_PER_STEP = POSTS_PER_PAGE + 1;
const REPLIES_PER_PAGE = 30;
/**
 * The maximum number of posts that are checked for one page of posts about a coin. The search index also returns posts
 * that don't mention the coin, so many posts may have to be checked. The request for the next page continues the
 * search.
 */
const MAX_SEARCHED_POSTS = 2000;

export const PostsCursor = Type.Optional(Type.String({ pattern: '^\\d{1,15}$' }));
export const RepliesCursor = Type.Optional(Type.String({ pattern: '^\\d{1,15}-\\d{1,15}$' }));

/** Parses the search terms of a coin. They are separated by commas, and the first one is its symbol. */
function parseCoinSearchTerms(searchTerms: string): CoinSearchTerms {
  const words = searchTerms.split(',', MAX_SEARCH_TERMS).map((word) => word.trim());
  return { sym: words[0]?.toUpperCase() ?? '', words };
}

function createPostMatcher(coin: CoinSearchTerms): (post: FeedRecord) => boolean {
  const isMentioned = createCoinMatcher(coin);
  return ({ title, text, symbols }) => isMentioned({ title, text, symbols: JSON.parse(symbols) });
}

export async function loadPostsPage(
  services: CommunityServices,
  { cursor, about: searchTerms, ...filter }: PostFilter & { cursor?: string },
  viewer: Viewer,
): Promise<PageOfRecords<FeedItem>> {
  const yieldToOthers = createEventLoopYielder();
  const coin = searchTerms ? parseCoinSearchTerms(searchTerms) : null;
  // There are few important posts, and they have an index of their own, so the search index isn't needed.
  const searchQuery = coin && !filter.important ? buildCoinSearchQuery(filter.feed, coin) : undefined;
  if (searchQuery === null) return { items: [], next: null };
  const isMatch = coin ? createPostMatcher(coin) : () => true;
  const found: FeedRecord[] = [];
  const createPage = (next: string | null) => ({
    items: found.map((post) => toFeedItem(services, post, viewer)),
    next,
  });
  let before = Number(cursor ?? Number.MAX_SAFE_INTEGER);
  for (let searched = 0; searched < MAX_SEARCHED_POSTS; searched += POSTS_PER_STEP) {
    if (coin) await yieldToOthers();
    const posts = services.records.listPosts({ ...filter, about: searchQuery }, before, POSTS_PER_STEP);
    for (const post of posts) {
      if (!isMatch(post)) continue;
      if (found.length === POSTS_PER_PAGE) return createPage(String(post.id + 1));
      found.push(post);
    }
    if (posts.length < POSTS_PER_STEP) return createPage(null);
    before = posts.at(-1)?.id ?? 0;
  }
  return createPage(String(before));
}

/**
 * Returns a page of replies. Replies that were written after the first page was loaded are left out. Otherwise the
 * user's own new replies, which the device already shows, would appear twice.
 */
export function loadRepliesPage(
  services: CommunityServices,
  postId: number,
  cursor: string | undefined,
  viewer: Viewer,
): PageOfRecords<FeedReply> {
  const [after = 0, newest = services.records.countReplies(postId).newest ?? 0] = cursor?.split('-').map(Number) ?? [];
  const found = services.records.listReplies(postId, after, newest, REPLIES_PER_PAGE + 1);
  return {
    items: found.slice(0, REPLIES_PER_PAGE).map((reply) => toFeedReply(services, reply, viewer)),
    next: found.length > REPLIES_PER_PAGE ? `${found[REPLIES_PER_PAGE - 1]?.id}-${newest}` : null,
  };
}
