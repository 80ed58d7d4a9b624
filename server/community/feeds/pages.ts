/** Lists go by the id of their last row, so a page costs the same at any depth and new rows shift nothing. */
import { Type } from 'typebox';
import { coinFinder, MOST_WORDS } from '../../../src/community/rules/about-coin';
import type { FeedItem, FeedReply, Page } from '../../../src/community/rules/records';
import type { Desk } from '../desk';
import type { Selection, StoredRecord } from '../records/records';
import { itemOf, replyOf, type Viewer } from './answers';

const POSTS = 20;
const REPLIES = 30;
/** A search for a rare coin stops after so many posts, and leaves the rest to the next page. */
const MOST_SEARCHED = 2000;

export const PostsCursor = Type.Optional(Type.String({ pattern: '^\\d{1,15}$' }));
export const RepliesCursor = Type.Optional(Type.String({ pattern: '^\\d{1,15}-\\d{1,15}$' }));

/** `about` is a coin's words joined by commas, its symbol first. */
function finder(about: string | undefined): (post: StoredRecord) => boolean {
  if (!about) return () => true;
  const words = about.split(',', MOST_WORDS).map((word) => word.trim());
  const speaks = coinFinder({ sym: words[0]?.toUpperCase() ?? '', words });
  return ({ title, text, symbols }) => speaks({ title, text, symbols: JSON.parse(symbols) });
}

export function postsPage(
  desk: Desk,
  asked: Selection & { cursor?: string; about?: string },
  viewer: Viewer,
): Page<FeedItem> {
  const wanted = finder(asked.about);
  const found: StoredRecord[] = [];
  let searched = 0;
  let next: string | null = null;
  for (const post of desk.records.posts(asked, Number(asked.cursor ?? Number.MAX_SAFE_INTEGER))) {
    const taken = wanted(post);
    if ((taken && found.length === POSTS) || ++searched > MOST_SEARCHED) {
      next = String(post.id + 1);
      break;
    }
    if (taken) found.push(post);
  }
  return { items: found.map((post) => itemOf(desk, post, viewer)), next };
}

/** It ends with the reply that was the newest at the first page: a device shows its own later ones already. */
export function repliesPage(desk: Desk, post: number, cursor: string | undefined, viewer: Viewer): Page<FeedReply> {
  const [after = 0, newest = desk.records.thread(post).newest ?? 0] = cursor?.split('-').map(Number) ?? [];
  const found = desk.records.replies(post, after, newest, REPLIES + 1);
  return {
    items: found.slice(0, REPLIES).map((reply) => replyOf(desk, reply, viewer)),
    next: found.length > REPLIES ? `${found[REPLIES - 1]?.id}-${newest}` : null,
  };
}
