/** Requests for feeds, posts, comments and profiles. The caller gives the type of each response. */
import { getMainServerAddress, listServerAddressesToTry } from './server-addresses';
import { type FeedKind, FEED_KINDS, REACTIONS } from './community-kinds';
import { updateStoredUser, type User } from './account-record';
import { API_VERSION, requestWithSession, requestAppServer, appendQuery } from './requests';

type OptionalText = string | null | undefined;
type ResponseWithUser = { user?: User };

const itemPath = (kind: FeedKind, id: string): string => `/voice/${kind}/${encodeURIComponent(id)}`;
const replyPath = (kind: FeedKind, id: string, cid: string): string =>
  `${itemPath(kind, id)}/comments/${encodeURIComponent(cid)}`;
const userPath = (id: string): string => `/users/${encodeURIComponent(id)}`;

/** Adds the user's reaction to a post, or removes the reaction if `on` is false. */
function react<A>(kind: FeedKind, id: string, reaction: string, on = true): Promise<A> {
  return requestWithSession('POST', `${itemPath(kind, id)}/react`, { kind: reaction, on: on !== false });
}

/**
 * Sends a request about the user's own profile and stores the user from the response, whose name or photo may have
 * changed.
 */
async function requestOwnProfile<A extends ResponseWithUser>(
  ...requestArguments: Parameters<typeof requestWithSession>
): Promise<A> {
  return updateStoredUser(await requestWithSession<A>(...requestArguments));
}

/**
 * Builds the address of an image on the server. Paths written by other users are accepted only in the expected form, so
 * an image can't be loaded from elsewhere.
 */
function buildServerFileUrl(path: OptionalText, expectedForm: RegExp): string | null {
  const [address] = listServerAddressesToTry();
  return address && typeof path === 'string' && expectedForm.test(path) ? address + path : null;
}

export const communityRequests = {
  FEEDS: FEED_KINDS,
  REACTIONS,
  feed: <A>(kind: FeedKind, cursor?: OptionalText, filter?: OptionalText, about?: OptionalText): Promise<A> =>
    requestAppServer('GET', appendQuery(`/voice/${kind}`, { about, cursor, filter: filter === 'all' ? null : filter })),
  item: <A>(kind: FeedKind, id: string): Promise<A> => requestAppServer('GET', itemPath(kind, id)),
  comments: <A>(kind: FeedKind, id: string, cursor?: OptionalText): Promise<A> =>
    requestAppServer('GET', appendQuery(`${itemPath(kind, id)}/comments`, { cursor })),
  post: <A>(
    kind: FeedKind,
    post: { text: string; images?: readonly unknown[]; [field: string]: unknown },
  ): Promise<A> => requestWithSession('POST', `/voice/${kind}`, post, post.images?.length ? { timeout: 90_000 } : {}),
  /** Finds the user's own post or comment by the id of its draft, to know whether the server has received it. */
  sent: <A>(draft: string): Promise<A> =>
    requestWithSession('GET', `/voice/sent/${encodeURIComponent(draft)}`, null, { timeout: 5000 }),
  article: <A>(id: string): Promise<A> =>
    requestAppServer('GET', `${itemPath('news', id)}/article`, null, { timeout: 15_000 }),
  removePost: (kind: FeedKind, id: string): Promise<unknown> =>
    requestWithSession('POST', `${itemPath(kind, id)}/delete`, {}),
  comment: <A>(kind: FeedKind, id: string, text: string, replyTo?: OptionalText, draft?: string): Promise<A> =>
    requestWithSession('POST', `${itemPath(kind, id)}/comments`, { text, replyTo: replyTo || undefined, draft }),
  removeComment: (kind: FeedKind, id: string, cid: string): Promise<unknown> =>
    requestWithSession('POST', `${replyPath(kind, id, cid)}/delete`, {}),
  react,
  reactReply: <A>(kind: FeedKind, id: string, cid: string, reaction: string, on = true): Promise<A> =>
    requestWithSession('POST', `${replyPath(kind, id, cid)}/react`, { kind: reaction, on: on !== false }),
  report: <A>(kind: FeedKind, id: string, reason: string, commentId?: OptionalText): Promise<A> =>
    requestWithSession('POST', `${itemPath(kind, id)}/report`, { reason, commentId: commentId || undefined }),
  like: <A>(kind: FeedKind, id: string, unlike = false): Promise<A> => react(kind, id, 'like', !unlike),

  profile: <A extends ResponseWithUser>(): Promise<A> => requestOwnProfile('GET', '/profile'),
  saveProfile: <A extends ResponseWithUser>(changed: object): Promise<A> =>
    requestOwnProfile('PUT', '/profile', changed),
  uploadAvatar: <A extends ResponseWithUser>(image: string): Promise<A> =>
    requestOwnProfile('POST', '/profile/avatar', { image }, { timeout: 60_000 }),
  removeAvatar: <A extends ResponseWithUser>(): Promise<A> => requestOwnProfile('POST', '/profile/avatar/remove', {}),
  userProfile: <A>(id: string): Promise<A> => requestAppServer('GET', userPath(id)),
  userItems: <A>(id: string, feed?: FeedKind | null, cursor?: OptionalText): Promise<A> =>
    requestAppServer('GET', appendQuery(`${userPath(id)}/items`, { feed: feed ?? 'ideas', cursor })),
  reportUser: <A>(id: string, reason: string): Promise<A> =>
    requestWithSession('POST', `${userPath(id)}/report`, { reason }),

  mediaUrl: (path: OptionalText): string | null => buildServerFileUrl(path, /^\/v1\/media\/[\w-]+$/),
  avatarUrl: (path: OptionalText): string | null => buildServerFileUrl(path, /^\/v1\/avatars\/[\w-]+\/\d+$/),
  /**
   * Returns the address of a post's public web page, which opens without the app. Returns null if no server address is
   * set.
   */
  shareUrl: (kind: FeedKind, id: string): string | null =>
    getMainServerAddress() && `${getMainServerAddress()}/${API_VERSION}/share/${kind}/${encodeURIComponent(id)}`,
  /** Returns the address of a news image on the publisher's server, or null if it isn't a valid https address. */
  imageUrl: (url: OptionalText): string | null =>
    typeof url === 'string' && /^https:\/\/[^\s"'<>]{8,600}$/.test(url) ? url : null,
  donateOptions: <A>(): Promise<A> => requestAppServer('GET', '/donate/options'),
};
