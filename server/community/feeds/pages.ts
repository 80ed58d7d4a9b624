/** Lists go by the id of their last row, so a page costs the same at any depth and new rows shift nothing. */
import { Type } from 'typebox';
import { coinFinder, type CoinWords, MOST_WORDS } from '../../../src/community/rules/about-coin';
import type { FeedItem, FeedReply, Page } from '../../../src/community/rules/records';
import { createYielder } from '../../database/yielder';
import type { CommunityServices } from '../services';
import type { Selection, StoredRecord } from '../records/records';
import { coinSearchQuery } from '../records/search-index';
import { itemOf, replyOf, type Viewer } from './answers';

const POSTS = 20;
/** One more shows whether another page follows. */
const STEP = POSTS + 1;
const REPLIES = 30;
/** Where the index leads to many posts that don't speak of the coin after all, the rest is left to the next page. */
const MOST_SEARCHED = 2000;

export const PostsCursor = Type.Optional(Type.String({ pattern: '^\\d{1,15}$' }));
export const RepliesCursor = Type.Optional(Type.String({ pattern: '^\\d{1,15}-\\d{1,15}$' }));

/** The coin's words come joined by commas, its symbol first. */
function coinOf(about: string): CoinWords {
  const words = about.split(',', MOST_WORDS).map((word) => word.trim());
  return { sym: words[0]?.toUpperCase() ?? '', words };
}

function speaksOf(coin: CoinWords): (post: StoredRecord) => boolean {
  const speaks = coinFinder(coin);
  return ({ title, text, symbols }) => speaks({ title, text, symbols: JSON.parse(symbols) });
}

export async function postsPage(
  desk: CommunityServices,
  { cursor, about, ...selection }: Selection & { cursor?: string },
  viewer: Viewer,
): Promise<Page<FeedItem>> {
  const pause = createYielder();
  const coin = about ? coinOf(about) : null;
  // Important posts are few, and have an index of their own.
  const question = coin && !selection.important ? coinSearchQuery(selection.feed, coin) : undefined;
  if (question === null) return { items: [], next: null };
  const wanted = coin ? speaksOf(coin) : () => true;
  const found: StoredRecord[] = [];
  const page = (next: string | null) => ({ items: found.map((post) => itemOf(desk, post, viewer)), next });
  let before = Number(cursor ?? Number.MAX_SAFE_INTEGER);
  for (let searched = 0; searched < MOST_SEARCHED; searched += STEP) {
    if (coin) await pause();
    const posts = desk.records.posts({ ...selection, about: question }, before, STEP);
    for (const post of posts) {
      if (!wanted(post)) continue;
      if (found.length === POSTS) return page(String(post.id + 1));
      found.push(post);
    }
    if (posts.length < STEP) return page(null);
    before = posts.at(-1)?.id ?? 0;
  }
  return page(String(before));
}

/** It ends with the reply that was the newest at the first page: a device shows its own later ones already. */
export function repliesPage(
  desk: CommunityServices,
  post: number,
  cursor: string | undefined,
  viewer: Viewer,
): Page<FeedReply> {
  const [after = 0, newest = desk.records.thread(post).newest ?? 0] = cursor?.split('-').map(Number) ?? [];
  const found = desk.records.replies(post, after, newest, REPLIES + 1);
  return {
    items: found.slice(0, REPLIES).map((reply) => replyOf(desk, reply, viewer)),
    next: found.length > REPLIES ? `${found[REPLIES - 1]?.id}-${newest}` : null,
  };
}
