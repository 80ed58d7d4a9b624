import { randomBytes } from 'node:crypto';
import type { ArticleFields } from '../../src/community/rules/articles';
import { runWithoutWaitingForDisk } from '../database/statement-cache';
import type { DatabaseHandle } from '../database/handle';

const WORDS_PER_MINUTE = 200;

export interface ArticleSummary extends Omit<ArticleFields, 'body' | 'tags' | 'pinned'> {
  id: string;
  nick: string | null;
  /** The tags as a JSON array. */
  tags: string;
  pinned: number;
  /** When the article was first published, or created if it was never published. */
  at: number;
  minutes: number;
  views: number;
}

export interface Article extends ArticleSummary {
  body: string;
}

/** The last article of a page of the list, after which the next page begins. */
export type ArticleCursor = Pick<ArticleSummary, 'pinned' | 'at' | 'id'>;

const COLUMNS = 'id, nick, title, summary, tags, cover, status, pinned, at, minutes, views';
const FROM = 'FROM articles LEFT JOIN profiles USING (account)';

function toColumns(fields: ArticleFields) {
  const words = fields.body.match(/\S+/g)?.length ?? 0;
  return {
    ...fields,
    tags: JSON.stringify(fields.tags),
    pinned: Number(fields.pinned),
    minutes: Math.max(1, Math.round(words / WORDS_PER_MINUTE)),
    published: fields.status === 'published' ? Date.now() : null,
  };
}

export class ArticleStore {
  constructor(private readonly store: DatabaseHandle) {}

  findById(id: string): Article | undefined {
    return this.store.sql<Article>(`SELECT ${COLUMNS}, body ${FROM} WHERE id = ?`).get(id);
  }

  /**
   * Returns the id of the article that an earlier request with the same content has created, if the article hasn't been
   * changed since.
   */
  findByFingerprint(fingerprint: string): string | undefined {
    return this.store.sql<{ id: string }>('SELECT id FROM articles WHERE print = ?').get(fingerprint)?.id;
  }

  /** Returns articles: pinned ones first, then the newest. */
  list(
    status: ArticleSummary['status'],
    tag: string | null,
    after: ArticleCursor | null,
    maxCount: number,
  ): ArticleSummary[] {
    const hasTag = '@tag IS NULL OR @tag IN (SELECT value FROM json_each(tags))';
    return this.store
      .sql<ArticleSummary>(
        `SELECT ${COLUMNS} ${FROM} WHERE status = @status AND (pinned, at, id) < (@pinned, @at, @id) AND (${hasTag})
         ORDER BY pinned DESC, at DESC, id DESC LIMIT @most`,
      )
      .all({ status, tag, most: maxCount, ...(after ?? { pinned: 2, at: 0, id: '' }) });
  }

  /** Returns the tags of all published articles, the most frequent first. */
  listTags(): string[] {
    return this.store
      .sql<{ value: string }>(
        `SELECT value FROM articles, json_each(tags) WHERE status = 'published' GROUP BY 1 ORDER BY count(*) DESC, 1`,
      )
      .all()
      .map(({ value }) => value);
  }

  countDrafts(): number {
    return this.store.sql<{ n: number }>(`SELECT count(*) AS n FROM articles WHERE status = 'draft'`).get()?.n ?? 0;
  }

  add(account: string, fields: ArticleFields, fingerprint: string | null): string {
    // The id begins with a letter, so that it never looks like a number.
    const id = `a${randomBytes(6).toString('hex')}`;
    this.store
      .sql(
        `INSERT INTO articles (id, account, created, print, status, pinned, published, minutes, cover, tags, title, summary, body)
         VALUES (@id, @account, @now, @print, @status, @pinned, @published, @minutes, @cover, @tags, @title, @summary, @body)`,
      )
      .run({ ...toColumns(fields), id, account, print: fingerprint, now: Date.now() });
    return id;
  }

  update(id: string, fields: ArticleFields): void {
    this.store
      .sql(
        `UPDATE articles SET print = NULL, status = @status, pinned = @pinned, published = coalesce(published, @published),
         minutes = @minutes, cover = @cover, tags = @tags, title = @title, summary = @summary, body = @body WHERE id = @id`,
      )
      .run({ ...toColumns(fields), id });
  }

  countView(id: string): void {
    const count = this.store.sql('UPDATE articles SET views = views + 1 WHERE id = ?');
    runWithoutWaitingForDisk(this.store.db, () => count.run(id));
  }

  /** Deletes an article with its files and its task. */
  remove(id: string): void {
    this.store.sql('DELETE FROM articles WHERE id = ?').run(id);
  }
}
