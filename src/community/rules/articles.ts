/** The library's records as the server sends them. */

/**
 * A picture or video in an article of the library. Pictures have `w` and `h` in pixels; videos have `kind` and `size`
 * in bytes.
 */
export interface LibraryAttachment {
  id: string;
  /** The path on the app server, in the form "/v1/media/<id>". */
  url: string;
  w?: number;
  h?: number;
  kind?: 'video';
  size?: number;
}

/** The fields of an article that an editor can change. */
export interface ArticleFields {
  title: string;
  summary: string;
  /** The text of the article as Markdown. */
  body: string;
  tags: string[];
  /** The article's cover picture: the path of an uploaded picture or an https address. Null if there is none. */
  cover: string | null;
  status: 'draft' | 'published';
  pinned: boolean;
}

export interface LibraryArticle extends ArticleFields {
  id: string;
  /** The revision of the article. A save names the revision on which its changes are based. */
  rev?: string;
  author?: { nick?: string };
  /** When the article was first published, or created if it is still a draft. In ISO format. */
  at?: string;
  minutes?: number;
  views?: number;
  images?: LibraryAttachment[];
}

/** An article as it appears in lists, without its text, pictures and videos. */
export type LibraryCard = Omit<LibraryArticle, 'body' | 'images'>;

export interface LibraryPage {
  items?: LibraryCard[];
  tags?: string[];
  next?: string | null;
  /** The number of drafts. Only sent to admins. */
  drafts?: number;
}
