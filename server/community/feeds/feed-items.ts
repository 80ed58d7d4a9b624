/** Posts and replies as one viewer gets them. */
import type { RecordAuthor, FeedItem, FeedReply, NewsSource } from '../../../src/community/rules/records';
import type { Account } from '../../accounts/account-store';
import { mediaPath } from '../../media/media-store';
import type { CommunityServices } from '../services';
import { toAuthorLook } from '../profiles/profile-card';
import type { FeedRecord } from '../records/feed-record-store';

export type Viewer = Account | undefined;

function authorOf(
  { profiles, people, accounts }: CommunityServices,
  { account }: FeedRecord,
  viewer: Viewer,
): RecordAuthor {
  const { nick, ...look } = toAuthorLook(profiles.of(account), viewer);
  const staff = people.isAdmin(accounts.byId(account));
  return { author: nick, authorId: account, ...(staff && { authorRole: 'admin' }), ...look };
}

/** News stand under their outlet's name. Nothing else may carry `sources`, which make a card news. */
function outletOf(source: Required<NewsSource>): Partial<FeedItem> {
  return { author: source.name, authorRole: 'official', url: source.url, sources: [source] };
}

function commonOf({ reactions }: CommunityServices, { id, text, at, account }: FeedRecord, viewer: Viewer) {
  const mine = account === viewer?.id;
  return { id: String(id), text, at: new Date(at).toISOString(), ...reactions.on(id, viewer?.id), mine };
}

export function toFeedItem(desk: CommunityServices, post: FeedRecord, viewer: Viewer): FeedItem {
  const images = desk.files
    .of({ record: post.id })
    .map((file) => ({ url: mediaPath(file), w: file.w ?? 0, h: file.h ?? 0 }));
  return {
    ...commonOf(desk, post, viewer),
    ...(post.source ? outletOf(JSON.parse(post.source)) : authorOf(desk, post, viewer)),
    feed: post.feed,
    title: post.title,
    symbols: JSON.parse(post.symbols),
    comments: desk.records.thread(post.id).count,
    ...(images.length > 0 && { images }),
    ...(post.important > 0 && { important: true }),
  };
}

/** One that is deleted or hidden names no author. */
function answeredOf({ records, profiles }: CommunityServices, id: number): { id: string; author: string } {
  const answered = records.byId(id);
  return { id: String(id), author: answered && !answered.hidden ? profiles.of(answered.account).nick : '' };
}

export function toFeedReply(desk: CommunityServices, reply: FeedRecord, viewer: Viewer): FeedReply {
  return {
    ...commonOf(desk, reply, viewer),
    ...authorOf(desk, reply, viewer),
    ...(reply.reply_to !== null && { replyTo: answeredOf(desk, reply.reply_to) }),
  };
}
