/** A post is one record, however many lists and sheets show it: what changes in one is there in all. */
import { updateReactionChips } from '../reactions/row';
import type { FeedKind, FeedItem } from '../rules/records';
import { renderReplyCount } from './card';
import { setHtml, $$ } from '../../foundation/ui/elements';

/** An item that knows its feed: every request about it names that. */
export type Post = FeedItem & { feed: FeedKind };

export interface PostHolder {
  find(id: string): Post | undefined;
  /** The post is deleted or hidden. */
  drop(id: string): void;
}

export const postHolders = new Set<PostHolder>();

export function findPost(id: string): Post | undefined {
  return [...postHolders].map((holder) => holder.find(id)).find(Boolean);
}

export function removePostEverywhere(id: string): void {
  for (const holder of postHolders) holder.drop(id);
}

export function changeReplyCount(id: string, by: number): void {
  const post = findPost(id);
  if (!post) return;
  post.comments = Math.max(0, (post.comments ?? 0) + by);
  for (const button of $$(`[data-vthread="${CSS.escape(id)}"]`)) setHtml(button, renderReplyCount(post));
}

/** For what the server has just answered: a record that is held already takes its figures. */
export function hold(item: FeedItem, feed: FeedKind): Post {
  const fresh = { ...item, feed: item.feed ?? feed };
  const held = findPost(item.id);
  if (!held) return fresh;
  updateReactionChips(held.id, Object.assign(held, { reactions: {}, my: [], mine: false, images: [] }, fresh));
  changeReplyCount(held.id, 0);
  return held;
}
