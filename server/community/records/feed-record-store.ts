/** Stores posts and replies. Their ids increase and are never reused. */
import type { FeedKind } from '../../../src/account/client/community-kinds';
import { getDraftIdRangeOfInputField } from '../../../src/community/rules/draft-ids';
import { runInTransaction, type DatabaseHandle } from '../../database/handle';
import type { MediaStore } from '../../media/media-store';
import type { Jpeg } from '../../media/jpeg';
import { buildSearchIndexText } from './search-index';

/** How many points an author's rating gains with each post or reply. */
const RATING_POINTS = { news: 0, community: 5, ideas: 10, reply: 1 };

export interface FeedRecord {
  id: number;
  account: string;
  feed: FeedKind;
  /** The id of the post to which a reply belongs; null for posts. */
  parent: number | null;
  /**
   * The id of the reply that this reply answers, even if that other reply was deleted. Null if it answers the post
   * itself.
   */
  reply_to: number | null;
  at: number;
  hidden: number;
  important: number;
  /** The outlet of a news post, as a JSON object with its name and URL. */
  source: string | null;
  /** The tickers of the post, as a JSON array. */
  symbols: string;
  title: string;
  text: string;
  /** A hash of the content, to recognise a text that is sent again. */
  print: string;
  /** The id that the device gave its draft, to recognise a repeated request. */
  draft: string | null;
}

export interface NewFeedRecord {
  account: string;
  feed: FeedKind;
  text: string;
  print: string;
  draft?: string | null | undefined;
  title?: string;
  symbols?: readonly string[];
  source?: { name: string; url: string };
  pictures?: readonly Jpeg[];
  parent?: number;
  replyTo?: number;
  at?: number;
}

export interface PostFilter {
  feed: FeedKind;
  author?: string;
  important?: boolean;
  /**
   * Limits the result to posts about a coin. `loadPostsPage` expects the coin's ticker and names, separated by commas.
   * `FeedRecordStore.listPosts` expects the search query that is built from these.
   */
  about?: string | undefined;
}

export class FeedRecordStore {
  constructor(
    private readonly store: DatabaseHandle,
    private readonly files: MediaStore,
  ) {}

  /** Returns a post or reply, even if it is hidden. */
  findById(id: string | number): FeedRecord | undefined {
    if (!/^\d{1,15}$/.test(String(id))) return undefined;
    return this.store.sql<FeedRecord>('SELECT * FROM records WHERE id = ?').get(Number(id));
  }

  /** Returns the account's latest post or reply whose content has this hash, even if it is hidden. */
  findByFingerprint(account: string, fingerprint: string): FeedRecord | undefined {
    return this.store
      .sql<FeedRecord>('SELECT * FROM records WHERE account = ? AND print = ? ORDER BY id DESC LIMIT 1')
      .get(account, fingerprint);
  }

  /**
   * Returns the latest post or reply that was published from the same input field. `draft` is a draft's id, which
   * begins with the id of this field. The text may differ.
   */
  findByDraft(account: string, draft: string | null | undefined): FeedRecord | undefined {
    if (!draft) return undefined;
    return this.store
      .sql<FeedRecord>('SELECT * FROM records WHERE account = ? AND draft >= ? AND draft <= ? ORDER BY id DESC LIMIT 1')
      .get(account, ...getDraftIdRangeOfInputField(draft));
  }

  /** Returns visible posts with an id lower than `before`, the newest first. */
  listPosts({ feed, author, important, about }: PostFilter, before: number, most: number): FeedRecord[] {
    const conditions = `${author ? 'AND account = @author' : ''} ${important ? 'AND important = 1' : ''}`;
    // CROSS JOIN makes SQLite read the search index first, and then only the posts that it finds.
    const [list, id] = about
      ? ['spoken CROSS JOIN records ON id = spoken.rowid AND spoken MATCH @about', 'spoken.rowid']
      : ['records', 'id'];
    return this.store
      .sql<FeedRecord>(
        `SELECT records.* FROM ${list} WHERE parent IS NULL AND hidden = 0 AND feed = @feed ${conditions}
         AND ${id} < @before ORDER BY ${id} DESC LIMIT @most`,
      )
      .all({ feed, author, about, before, most });
  }

  listLatestNews(most: number): FeedRecord[] {
    return this.store
      .sql<FeedRecord>(
        `SELECT * FROM records WHERE parent IS NULL AND hidden = 0 AND feed = 'news' ORDER BY id DESC LIMIT ?`,
      )
      .all(most);
  }

  /**
   * Returns the visible replies to a post, the oldest first. Only replies whose id is above `after` and at most `upTo`
   * are included.
   */
  listReplies(post: number, after: number, upTo: number, most: number): FeedRecord[] {
    return this.store
      .sql<FeedRecord>(
        'SELECT * FROM records WHERE parent = ? AND hidden = 0 AND id > ? AND id <= ? ORDER BY id LIMIT ?',
      )
      .all(post, after, upTo, most);
  }

  countReplies(post: number): { count: number; newest: number | null } {
    const row = this.store.sql(
      'SELECT count(*) AS count, max(id) AS newest FROM records WHERE parent = ? AND hidden = 0',
    );
    return row.get(post) as ReturnType<FeedRecordStore['countReplies']>;
  }

  countWrittenBy(account: string): { posts: number; ideas: number; replies: number } {
    const row = this.store.sql(
      `SELECT total(parent IS NULL AND feed = 'community') AS posts, total(parent IS NULL AND feed = 'ideas') AS ideas,
       count(parent) AS replies FROM records WHERE account = ? AND hidden = 0`,
    );
    return row.get(account) as ReturnType<FeedRecordStore['countWrittenBy']>;
  }

  add({ pictures = [], symbols = [], source, ...fields }: NewFeedRecord): FeedRecord {
    const { title = '', parent = null, replyTo = null, draft = null, at = Date.now() } = fields;
    const points = RATING_POINTS[parent ? 'reply' : fields.feed];
    const lists = { symbols: JSON.stringify(symbols), source: source ? JSON.stringify(source) : null };
    const insert = this.store.sql(
      `INSERT INTO records (account, feed, parent, reply_to, at, points, print, draft, source, symbols, title, text)
       VALUES (@account, @feed, @parent, @replyTo, @at, @points, @print, @draft, @source, @symbols, @title, @text)
       RETURNING *`,
    );
    return runInTransaction(this.store, () => {
      const record = insert.get({ ...fields, ...lists, title, parent, replyTo, draft, at, points }) as FeedRecord;
      if (!parent)
        this.store.sql('INSERT INTO spoken (rowid, words) VALUES (?, ?)').run(record.id, buildSearchIndexText(record));
      for (const picture of pictures) this.files.addPicture({ record: record.id }, picture);
      return record;
    });
  }

  setFlag(id: number, flag: 'hidden' | 'important', isOn: boolean): void {
    this.store.sql(`UPDATE records SET ${flag} = ? WHERE id = ?`).run(Number(isOn), id);
  }

  /**
   * Deletes a post or reply with its reactions, reports and pictures. The replies to a post are deleted with it;
   * answers to a reply stay.
   */
  remove(id: number): void {
    this.store.sql('DELETE FROM records WHERE id = ?').run(id);
  }
}
