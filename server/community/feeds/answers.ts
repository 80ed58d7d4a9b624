/** Posts and replies as one viewer gets them. */
import type { Author, FeedItem, FeedReply, Source } from '../../../src/community/rules/records';
import type { Account } from '../../accounts/records';
import { mediaPath } from '../../media/files';
import type { CommunityServices } from '../services';
import { lookOf } from '../profiles/shown';
import type { StoredRecord } from '../records/records';

export type Viewer = Account | undefined;

function authorOf(
  { profiles, people, accounts }: CommunityServices,
  { account }: StoredRecord,
  viewer: Viewer,
): Author {
  // The nick is taken out of the look because it is sent as `author`. The rest of the look is
  // passed on as it is.
  const { nick, ...look } = lookOf(profiles.of(account), viewer);
  const staff = people.isAdmin(accounts.byId(account));
  return { author: nick, authorId: account, ...(staff && { authorRole: 'admin' }), ...look };
}

/** News stand under their outlet's name. Nothing else may carry `sources`, which make a card news. */
function outletOf(source: Required<Source>): Partial<FeedItem> {
  return { author: source.name, authorRole: 'official', url: source.url, sources: [source] };
}

function commonOf({ reactions }: CommunityServices, { id, text, at, account }: StoredRecord, viewer: Viewer) {
  // Without a viewer the id is undefined, which equals no stored account, so nothing is marked as
  // the viewer's own.
  const mine = account === viewer?.id;
  return { id: String(id), text, at: new Date(at).toISOString(), ...reactions.on(id, viewer?.id), mine };
}

/**
 * A post with a source gets its outlet as author and carries no `authorId`, so the account that
 * published it isn't revealed. `images` and `important` are left out when they don't apply,
 * instead of being sent empty or false.
 */
export function itemOf(desk: CommunityServices, post: StoredRecord, viewer: Viewer): FeedItem {
  // An unknown width or height is sent as 0.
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

/**
 * `replyTo` is missing if the reply answers the post itself. If the answered reply is gone,
 * `replyTo` stays, with its id and an empty name.
 */
export function replyOf(desk: CommunityServices, reply: StoredRecord, viewer: Viewer): FeedReply {
  return {
    ...commonOf(desk, reply, viewer),
    ...authorOf(desk, reply, viewer),
    ...(reply.reply_to !== null && { replyTo: answeredOf(desk, reply.reply_to) }),
  };
}
