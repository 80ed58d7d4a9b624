/** Finds the post or reply that a request's URL names. */
import { type FeedKind, FEED_KINDS } from '../../../src/account/client/community-kinds';
import { createNotFoundError } from '../../requests/kit/http-error';
import type { FeedRecordStore, FeedRecord } from '../records/feed-record-store';

export const POST_ROUTE = '/voice/:feed/:id';
export const REPLY_ROUTE = `${POST_ROUTE}/comments/:cid`;

/** The parameters in the URL of a post. With `cid` they name one of its replies. */
export interface FeedRecordParams {
  feed?: string;
  id?: string;
  cid?: string | null | undefined;
}

export function getRawFeedRecordParams(request: { params: unknown }): FeedRecordParams {
  return request.params as FeedRecordParams;
}

export function requireFeedKind(params: FeedRecordParams): FeedKind {
  const feed = FEED_KINDS.find((known) => known === params.feed);
  if (!feed) throw createNotFoundError();
  return feed;
}

/**
 * Returns the post or reply; null if it doesn't exist. Hidden ones, and all replies to a hidden post, are only found
 * with `includeHidden`.
 */
export function findPostOrReply(
  records: FeedRecordStore,
  { feed, id = '', cid }: FeedRecordParams,
  includeHidden = false,
): FeedRecord | null {
  const find = (recordId: string, parent: number | null) => {
    const record = records.findById(recordId);
    const isMatch = record && record.feed === feed && record.parent === parent;
    return isMatch && (includeHidden || !record.hidden) ? record : null;
  };
  const post = find(id, null);
  return post && typeof cid === 'string' ? find(cid, post.id) : post;
}

export function requirePostOrReply(...args: Parameters<typeof findPostOrReply>): FeedRecord {
  const record = findPostOrReply(...args);
  if (!record) throw createNotFoundError();
  return record;
}
