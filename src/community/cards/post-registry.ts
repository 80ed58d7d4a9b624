/**
 * Finds loaded posts. A post is one object, shared by all lists and sheets that show it, so that a change is visible in
 * all of them.
 */
import { updateReactionChips } from '../reactions/reaction-row';
import type { FeedKind, FeedItem } from '../rules/records';
import { renderReplyCount } from './card';
import { setHtml, $$ } from '../../foundation/ui/elements';

/**
 * A post with the feed that contains it, since requests about its replies, reactions and reports have to name the feed.
 */
export type Post = FeedItem & { feed: FeedKind };

export interface PostCollection {
  find(id: string): Post | undefined;
  /** Removes the post, if the collection contains it, after it was deleted or hidden because of reports. */
  removePost(id: string): void;
}

export const postCollections = new Set<PostCollection>();

export function findPost(id: string): Post | undefined {
  return [...postCollections].map((collection) => collection.find(id)).find(Boolean);
}

/** Removes a deleted or hidden post from all lists that show it, and closes its thread if that is open. */
export function removePostEverywhere(id: string): void {
  for (const collection of postCollections) collection.removePost(id);
}

export function changeReplyCount(id: string, change: number): void {
  const post = findPost(id);
  if (!post) return;
  post.comments = Math.max(0, (post.comments ?? 0) + change);
  for (const button of $$(`[data-vthread="${CSS.escape(id)}"]`)) setHtml(button, renderReplyCount(post));
}

/**
 * Updates a loaded post with data from the server and returns its shared object. If the post isn't loaded yet, returns
 * a new object.
 */
export function updateOrCreatePost(item: FeedItem, feed: FeedKind): Post {
  const fresh = { ...item, feed: item.feed ?? feed };
  const loaded = findPost(item.id);
  if (!loaded) return fresh;
  updateReactionChips(loaded.id, Object.assign(loaded, { reactions: {}, my: [], mine: false, images: [] }, fresh));
  changeReplyCount(loaded.id, 0);
  return loaded;
}
