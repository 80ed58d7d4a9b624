/**
 * Converts the database records of posts and replies to the fields that a viewer receives. The viewer is undefined for
 * users who aren't signed in.
 */
import type { RecordAuthor, FeedItem, FeedReply, NewsSource } from '../../../src/community/rules/records';
import type { Account } from '../../accounts/account-store';
import { getMediaUrlPath } from '../../media/media-store';
import type { CommunityServices } from '../services';
import { toAuthorSummary } from '../profiles/profile-card';
import type { FeedRecord } from '../records/feed-record-store';

export type Viewer = Account | undefined;

function getAuthor(
  { profiles, auth, accounts }: CommunityServices,
  { account }: FeedRecord,
  viewer: Viewer,
): RecordAuthor {
  const { nick, ...look } = toAuthorSummary(profiles.getProfile(account), viewer);
  const isAdmin = auth.isAdmin(accounts.findById(account));
  return { author: nick, authorId: account, ...(isAdmin && { authorRole: 'admin' }), ...look };
}

/**
 * Returns the fields that describe the outlet of a news post. The app shows the outlet as the post's author. Only news
 * may have `sources`, because the app shows any post that has them as news.
 */
function getNewsSource(source: Required<NewsSource>): Partial<FeedItem> {
  return { author: source.name, authorRole: 'official', url: source.url, sources: [source] };
}

function getCommonFields({ reactions }: CommunityServices, { id, text, at, account }: FeedRecord, viewer: Viewer) {
  const mine = account === viewer?.id;
  return { id: String(id), text, at: new Date(at).toISOString(), ...reactions.countReactions(id, viewer?.id), mine };
}

export function toFeedItem(services: CommunityServices, post: FeedRecord, viewer: Viewer): FeedItem {
  const images = services.files
    .listByOwner({ record: post.id })
    .map((file) => ({ url: getMediaUrlPath(file), w: file.w ?? 0, h: file.h ?? 0 }));
  return {
    ...getCommonFields(services, post, viewer),
    ...(post.source ? getNewsSource(JSON.parse(post.source)) : getAuthor(services, post, viewer)),
    feed: post.feed,
    title: post.title,
    symbols: JSON.parse(post.symbols),
    comments: services.records.countReplies(post.id).count,
    ...(images.length > 0 && { images }),
    ...(post.important > 0 && { important: true }),
  };
}

/**
 * Returns the id and the author's name of a reply that another reply answers. The name is empty if the answered reply
 * was deleted or hidden.
 */
function getAnsweredReply({ records, profiles }: CommunityServices, id: number): { id: string; author: string } {
  const answeredReply = records.findById(id);
  return {
    id: String(id),
    author: answeredReply && !answeredReply.hidden ? profiles.getProfile(answeredReply.account).nick : '',
  };
}

export function toFeedReply(services: CommunityServices, reply: FeedRecord, viewer: Viewer): FeedReply {
  return {
    ...getCommonFields(services, reply, viewer),
    ...getAuthor(services, reply, viewer),
    ...(reply.reply_to !== null && { replyTo: getAnsweredReply(services, reply.reply_to) }),
  };
}
