/** The community's records as a server answers them. Moments are ISO texts; a server may leave out what is optional. */
import type { FeedKind, ReactionKind } from '../../account/client/community-kinds';
import type { User } from '../../account/client/account-record';
import type { ProfileLook } from './look';

export type { FeedKind, ReactionKind };

export interface PageOfRecords<Row> {
  items?: Row[];
  /** The cursor of the following page. */
  next?: string | null;
}

export interface RecordAuthor extends ProfileLook {
  author?: string;
  /** "admin" and "official" are the staff. */
  authorRole?: string;
  /** News have none: their author has no profile. */
  authorId?: string;
  /** "/v1/avatars/<id>/<n>" */
  avatar?: string | null;
}

export interface Reactions {
  /** By kind; one that nobody chose is missing. */
  reactions?: Record<string, number>;
  /** None or one. */
  my?: string[];
}

export interface UploadedPicture {
  /** "/v1/media/<id>" */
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
  /** "x" for a post taken from X, whose account is `handle`. */
  kind?: string;
  handle?: string;
  title?: string;
  text?: string;
  at?: string;
  url?: string;
  /** A news item's picture, at its outlet's address. */
  image?: string;
  images?: UploadedPicture[];
  symbols?: string[];
  /** Even an empty list makes it news. */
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
  /** Whole dollars. */
  usd: number;
  at: string;
}

interface Shown extends ProfileLook {
  nick?: string;
  about?: string;
  tickers?: string[];
  avatar?: string | null;
  /** After reports, the photo and `about` are kept from others. */
  hidden?: boolean;
  deposit?: PublishedDeposit | null;
  rating?: number | null;
}

/** One's own. */
export interface ProfileRecord extends Shown {
  /** Stands while the name may not be changed. */
  nickChangeAfter?: string;
  banned?: { reason: string } | null;
  /** Lately: the answer waits to be read. */
  appealAccepted?: boolean;
  depositShow?: boolean;
  stats?: { rating: number };
  user?: User;
}

/** Answers a new name in place of the profile: nothing was saved, and the same is sent again with the `code`. */
export interface CodeAnswer {
  codeRequired: true;
  email: string;
  /** Seconds until another letter may go. */
  retryAfter: number;
}

export interface PublicProfile extends Shown {
  id?: string;
  role?: string;
  created?: string;
  articles?: number;
  /** The older name of `articles`. */
  posts?: number;
  replies?: number;
  ideas?: number;
  banned?: boolean | object;
  mine?: boolean;
}

export interface AppealState {
  banned: { reason: string; until: string | null; forever: boolean } | null;
  /** `status` is "new", "accepted" or "rejected". */
  appeal: { status: string; text: string; answer?: string } | null;
  /** A new one may be sent. */
  can: boolean;
}
