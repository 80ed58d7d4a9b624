/** The library's records as the server sends them. */

/** Pictures have `w` and `h`; videos have `kind` and `size`. */
export interface LibraryAttachment {
  id: string;
  /** The path on the app server, in the form "/v1/media/<id>". */
  url: string;
  w?: number;
  h?: number;
  kind?: 'video';
  size?: number;
}

/** The fields that an editor can change. */
export interface ArticleFields {
  title: string;
  summary: string;
  /** The text of the article as Markdown. */
  body: string;
  tags: string[];
  /** The path of an uploaded picture or an https address. */
  cover: string | null;
  status: 'draft' | 'published';
  pinned: boolean;
}

export interface LibraryArticle extends ArticleFields {
  id: string;
  /** The revision of the article. A save names the revision on which its changes are based. */
  rev?: string;
  author?: { nick?: string };
  /** The date of publication in ISO format. */
  at?: string;
  minutes?: number;
  views?: number;
  images?: LibraryAttachment[];
}

/** An article without its text, as it appears in lists. */
export type LibraryCard = Omit<LibraryArticle, 'body' | 'images'>;

export interface LibraryPage {
  items?: LibraryCard[];
  tags?: string[];
  next?: string | null;
  /** The number of drafts. Only sent to admins. */
  drafts?: number;
}
