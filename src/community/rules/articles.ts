/** The library's records as the server sends them. */

/**
 * A picture or video in an article of the library. Pictures have `w` and `h` in pixels; videos have `kind` and `size`
 * in bytes.
 */
export interface LibraryAttachment {
  id: string;
  /** The path of the picture or video on the app server, in the form "/v1/media/<id>". */
  url: string;
  w?: number;
  h?: number;
  kind?: 'video';
  size?: number;
}

/** The fields of an article that admins can change. */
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
  /**
   * The revision of the article. A request to save changes contains the revision on which they are based, so that the
   * server notices conflicting changes.
   */
  rev?: string;
  author?: { nick?: string };
  /** When the article was first published, or created if it was never published. In ISO format. */
  at?: string;
  minutes?: number;
  views?: number;
  images?: LibraryAttachment[];
}

/** An article as it appears in lists. Its text and its attached pictures and videos are left out. */
export type LibraryCard = Omit<LibraryArticle, 'body' | 'images'>;

export interface LibraryPage {
  items?: LibraryCard[];
  tags?: string[];
  next?: string | null;
  /** The number of drafts. Only sent to admins. */
  drafts?: number;
}
