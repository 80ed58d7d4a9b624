/** Posts and replies as they are stored. Ids rise in the order of writing, and none is used twice. */
import type { FeedKind } from '../../../src/account/client/community-kinds';
import { getFieldDraftRange } from '../../../src/community/rules/draft-ids';
import { inTransaction, type DatabaseHandle } from '../../database/handle';
import type { MediaStore } from '../../media/media-store';
import type { Jpeg } from '../../media/jpeg';
import { buildSearchText } from './search-index';

/** What writing one adds to its author's rating. */
const POINTS = { news: 0, community: 5, ideas: 10, reply: 1 };

export interface FeedRecord {
  id: number;
  account: string;
  feed: FeedKind;
  /** A reply's post. */
  parent: number | null;
  /** The reply that it answers, which may be gone. */
  reply_to: number | null;
  at: number;
  hidden: number;
  important: number;
  /** JSON, as are `symbols`. */
  source: string | null;
  symbols: string;
  title: string;
  text: string;
  print: string;
  /** The device's own name for what was written, so that it is known again when it is sent once more. */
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
  /** In a list's page the coin's words; for the records, the question to the index that is made of them. */
  about?: string | undefined;
}

export class FeedRecordStore {
  constructor(
    private readonly store: DatabaseHandle,
    private readonly files: MediaStore,
  ) {}

  /** Hidden or not. */
  byId(id: string | number): FeedRecord | undefined {
    if (!/^\d{1,15}$/.test(String(id))) return undefined;
    return this.store.sql<FeedRecord>('SELECT * FROM records WHERE id = ?').get(Number(id));
  }

  /** The last one that this account wrote with this content. */
  findByFingerprint(account: string, print: string): FeedRecord | undefined {
    return this.store
      .sql<FeedRecord>('SELECT * FROM records WHERE account = ? AND print = ? ORDER BY id DESC LIMIT 1')
      .get(account, print);
  }

  /** The last one that came from the field of this draft, in whichever words. */
  findByDraft(account: string, draft: string | null | undefined): FeedRecord | undefined {
    if (!draft) return undefined;
    return this.store
      .sql<FeedRecord>('SELECT * FROM records WHERE account = ? AND draft >= ? AND draft <= ? ORDER BY id DESC LIMIT 1')
      .get(account, ...getFieldDraftRange(draft));
  }

  /** Newest first. */
  posts({ feed, author, important, about }: PostFilter, before: number, most: number): FeedRecord[] {
    const narrowed = `${author ? 'AND account = @author' : ''} ${important ? 'AND important = 1' : ''}`;
    // The index leads, and the records follow it.
    const [list, id] = about
      ? ['spoken CROSS JOIN records ON id = spoken.rowid AND spoken MATCH @about', 'spoken.rowid']
      : ['records', 'id'];
    return this.store
      .sql<FeedRecord>(
        `SELECT records.* FROM ${list} WHERE parent IS NULL AND hidden = 0 AND feed = @feed ${narrowed}
         AND ${id} < @before ORDER BY ${id} DESC LIMIT @most`,
      )
      .all({ feed, author, about, before, most });
  }

  latestNews(most: number): FeedRecord[] {
    return this.store
      .sql<FeedRecord>(
        `SELECT * FROM records WHERE parent IS NULL AND hidden = 0 AND feed = 'news' ORDER BY id DESC LIMIT ?`,
      )
      .all(most);
  }

  /** Oldest first. */
  replies(post: number, after: number, upTo: number, most: number): FeedRecord[] {
    return this.store
      .sql<FeedRecord>(
        'SELECT * FROM records WHERE parent = ? AND hidden = 0 AND id > ? AND id <= ? ORDER BY id LIMIT ?',
      )
      .all(post, after, upTo, most);
  }

  thread(post: number): { count: number; newest: number | null } {
    const row = this.store.sql(
      'SELECT count(*) AS count, max(id) AS newest FROM records WHERE parent = ? AND hidden = 0',
    );
    return row.get(post) as ReturnType<FeedRecordStore['thread']>;
  }

  countWrittenBy(account: string): { posts: number; ideas: number; replies: number } {
    const row = this.store.sql(
      `SELECT total(parent IS NULL AND feed = 'community') AS posts, total(parent IS NULL AND feed = 'ideas') AS ideas,
       count(parent) AS replies FROM records WHERE account = ? AND hidden = 0`,
    );
    return row.get(account) as ReturnType<FeedRecordStore['countWrittenBy']>;
  }

  add({ pictures = [], symbols = [], source, ...given }: NewFeedRecord): FeedRecord {
    const { title = '', parent = null, replyTo = null, draft = null, at = Date.now() } = given;
    const points = POINTS[parent ? 'reply' : given.feed];
    const lists = { symbols: JSON.stringify(symbols), source: source ? JSON.stringify(source) : null };
    const insert = this.store.sql(
      `INSERT INTO records (account, feed, parent, reply_to, at, points, print, draft, source, symbols, title, text)
       VALUES (@account, @feed, @parent, @replyTo, @at, @points, @print, @draft, @source, @symbols, @title, @text)
       RETURNING *`,
    );
    return inTransaction(this.store, () => {
      const record = insert.get({ ...given, ...lists, title, parent, replyTo, draft, at, points }) as FeedRecord;
      if (!parent)
        this.store.sql('INSERT INTO spoken (rowid, words) VALUES (?, ?)').run(record.id, buildSearchText(record));
      for (const picture of pictures) this.files.addPicture({ record: record.id }, picture);
      return record;
    });
  }

  mark(id: number, flag: 'hidden' | 'important', on: boolean): void {
    this.store.sql(`UPDATE records SET ${flag} = ? WHERE id = ?`).run(Number(on), id);
  }

  /** With its replies, reactions, reports and pictures. */
  remove(id: number): void {
    this.store.sql('DELETE FROM records WHERE id = ?').run(id);
  }
}
