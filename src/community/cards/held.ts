/** A post is one record, however many lists and sheets show it: what changes in one is there in all. */
import { redrawChips } from '../reactions/row';
import type { Feed, FeedItem } from '../rules/records';
import { repliesLabel } from './card';
import { setHtml, $$ } from '../../foundation/ui/elements';

/** An item that knows its feed: every request about it names that. */
export type Post = FeedItem & { feed: Feed };

export interface Holder {
  find(id: string): Post | undefined;
  /** The post is deleted or hidden. */
  drop(id: string): void;
}

export const holders = new Set<Holder>();

export function findPost(id: string): Post | undefined {
  return [...holders].map((holder) => holder.find(id)).find(Boolean);
}

export function dropPost(id: string): void {
  for (const holder of holders) holder.drop(id);
}

export function countReplies(id: string, by: number): void {
  const post = findPost(id);
  if (!post) return;
  post.comments = Math.max(0, (post.comments ?? 0) + by);
  for (const button of $$(`[data-vthread="${CSS.escape(id)}"]`)) setHtml(button, repliesLabel(post));
}

/** For what the server has just answered: a record that is held already takes its figures. */
export function hold(item: FeedItem, feed: Feed): Post {
  const fresh = { ...item, feed: item.feed ?? feed };
  const held = findPost(item.id);
  if (!held) return fresh;
  redrawChips(held.id, Object.assign(held, { reactions: {}, my: [], mine: false, images: [] }, fresh));
  countReplies(held.id, 0);
  return held;
}
