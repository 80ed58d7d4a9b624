/** The community's records as the server sends them. Dates are in ISO format. The server may omit optional fields. */
import type { FeedKind, ReactionKind } from '../../account/client/community-kinds';
import type { User } from '../../account/client/account-record';
import type { ProfileLook } from './look';

export type { FeedKind, ReactionKind };

export interface PageOfRecords<Row> {
  items?: Row[];
  /** The value with which the next page is requested. Missing or null on the last page. */
  next?: string | null;
}

export interface RecordAuthor extends ProfileLook {
  author?: string;
  /**
   * The author's role. "admin" and "official" mark members of the team. News posts have the role "official" too, but
   * the app ignores it there.
   */
  authorRole?: string;
  /** The id of the author's account. Missing if the author has no profile, for example for news. */
  authorId?: string;
  /**
   * The path of the author's photo on the app server, in the form "/v1/avatars/<id>/<n>". Null if there is no photo or
   * it is hidden.
   */
  avatar?: string | null;
}

export interface Reactions {
  /** The number of reactions by kind. Kinds that nobody chose are missing. */
  reactions?: Record<string, number>;
  /** The user's own reaction. At most one. */
  my?: string[];
}

export interface UploadedPicture {
  /** The path of the picture on the app server, in the form "/v1/media/<id>". */
  url: string;
  w: number;
  h: number;
}

export interface NewsSource {
  name?: string;
  url?: string;
}

export interface FeedItem extends RecordAuthor, Reactions {
  id: string;
  feed?: FeedKind;
  /** "x" for a post that was copied from X, where its author's account is `handle`. */
  kind?: string;
  handle?: string;
  title?: string;
  text?: string;
  at?: string;
  url?: string;
  /** The address of the picture of a news article, on the publication's site. */
  image?: string;
  images?: UploadedPicture[];
  symbols?: string[];
  /** The publications that reported the news. If this field is present, even as an empty list, the post is news. */
  sources?: NewsSource[];
  important?: boolean;
  comments?: number;
  mine?: boolean;
}

export interface FeedReply extends RecordAuthor, Reactions {
  id: string;
  text?: string;
  at?: string;
  replyTo?: { id: string; author: string };
  mine?: boolean;
}

export interface NewsArticle {
  title?: string;
  source?: NewsSource;
  image?: string;
  paragraphs?: string[];
  full?: boolean;
  sources?: NewsSource[];
}

export interface PublishedDeposit {
  /** The portfolio's value in whole dollars. */
  usd: number;
  at: string;
}

interface ProfileFields extends ProfileLook {
  nick?: string;
  about?: string;
  tickers?: string[];
  avatar?: string | null;
  /** Whether the photo and `about` are hidden from other users, after reports or by an admin. */
  hidden?: boolean;
  deposit?: PublishedDeposit | null;
  rating?: number | null;
}

/** The signed-in user's own profile. It also contains fields that other users don't receive. */
export interface ProfileRecord extends ProfileFields {
  /** The date until which the name can't be changed. Missing if it can. */
  nickChangeAfter?: string;
  banned?: { reason: string } | null;
  /** Whether an appeal was accepted recently, so that the user should read the team's answer. */
  appealAccepted?: boolean;
  depositShow?: boolean;
  stats?: { rating: number };
  user?: User;
}

/**
 * The response to a change of the user's name that was requested without a code. Nothing is saved until the same
 * request is sent again with the `code` from the e-mail.
 */
export interface CodeRequiredResponse {
  codeRequired: true;
  email: string;
  /** The number of seconds until another e-mail can be requested. */
  retryAfter: number;
}

export interface PublicProfile extends ProfileFields {
  id?: string;
  role?: string;
  created?: string;
  articles?: number;
  /**
   * The number of the user's articles. Older servers send only this field, newer ones also send `articles`, which is
   * preferred.
   */
  posts?: number;
  replies?: number;
  ideas?: number;
  banned?: boolean | object;
  mine?: boolean;
}

export interface AppealState {
  banned: { reason: string; until: string | null; forever: boolean } | null;
  /** The user's appeal against the ban, or null if there is none. `status` is "new", "accepted" or "rejected". */
  appeal: { status: string; text: string; answer?: string } | null;
  /** Whether the user can file an appeal: there is a ban, and it hasn't been appealed yet. */
  can: boolean;
}
