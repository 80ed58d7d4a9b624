/** The record that a path names. */
import { type Feed, FEEDS } from '../../../src/account/client/community-kinds';
import { notFoundError } from '../../requests/kit/refusal';
import type { Records, StoredRecord } from '../records/records';

export const POST_ROUTE = '/voice/:feed/:id';
export const REPLY_ROUTE = `${POST_ROUTE}/comments/:cid`;

/** A post, or with `cid` one of its replies. */
export interface Place {
  feed?: string;
  id?: string;
  cid?: string | null | undefined;
}

export function placeOf(request: { params: unknown }): Place {
  return request.params as Place;
}

export function feedAt(place: Place): Feed {
  const feed = FEEDS.find((known) => known === place.feed);
  if (!feed) throw notFoundError();
  return feed;
}

/** What is hidden, and every reply under a hidden post, is found only `evenHidden`. */
export function lookUp(records: Records, { feed, id = '', cid }: Place, evenHidden = false): StoredRecord | null {
  const find = (wanted: string, parent: number | null) => {
    const record = records.byId(wanted);
    const fits = record && record.feed === feed && record.parent === parent;
    return fits && (evenHidden || !record.hidden) ? record : null;
  };
  const post = find(id, null);
  return post && typeof cid === 'string' ? find(cid, post.id) : post;
}

export function recordAt(...asked: Parameters<typeof lookUp>): StoredRecord {
  const record = lookUp(...asked);
  if (!record) throw notFoundError();
  return record;
}
