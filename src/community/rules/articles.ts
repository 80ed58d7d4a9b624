/** The library's records as a server answers them. */

/** A picture has `w` and `h`, a video `kind` and `size`. */
export interface LibraryAttachment {
  id: string;
  /** "/v1/media/<id>" */
  url: string;
  w?: number;
  h?: number;
  kind?: 'video';
  size?: number;
}

/** What an editor sends. */
export interface ArticleFields {
  title: string;
  summary: string;
  /** Markdown. */
  body: string;
  tags: string[];
  /** A media path or an https address. */
  cover: string | null;
  status: 'draft' | 'published';
  pinned: boolean;
}

export interface LibraryArticle extends ArticleFields {
  id: string;
  /** Of this very text: a save says which one it was written upon. */
  rev?: string;
  author?: { nick?: string };
  /** ISO text. */
  at?: string;
  minutes?: number;
  views?: number;
  images?: LibraryAttachment[];
}

/** An article in a list. */
export type LibraryCard = Omit<LibraryArticle, 'body' | 'images'>;

export interface LibraryPage {
  items?: LibraryCard[];
  tags?: string[];
  next?: string | null;
  /** How many there are; told to admins. */
  drafts?: number;
}
