/**
 * Stores tasks for the team, such as updating an article. An article has an open task as long as there are notes about
 * it.
 */
import type { DatabaseHandle } from '../database/handle';
import { RETRY_WINDOW_MS } from '../requests/kit/fingerprint';
import { toSingleLine } from '../requests/kit/user-text';

interface TaskNote {
  title: string;
  at: number;
  action: string;
  note: string;
}

export class ArticleTaskStore {
  constructor(private readonly store: DatabaseHandle) {}

  /**
   * Adds a note. `again` means that the article already had an open task, and `repeated` that the same note was just
   * added.
   */
  add(article: string, action: string, note: string): { again: boolean; repeated: boolean } {
    const notes = this.listNotes(article);
    const index = notes.findIndex(
      (existing) => existing.action === action && existing.note === note && Date.now() - existing.at < RETRY_WINDOW_MS,
    );
    if (index >= 0) return { again: index > 0, repeated: true };
    this.store.sql('INSERT INTO task_notes VALUES (?, ?, ?, ?)').run(article, Date.now(), action, note);
    return { again: notes.length > 0, repeated: false };
  }

  /** Returns the ids of the articles with an open task, the oldest task first. */
  listOpen(): string[] {
    const rows = this.store
      .sql<{ article: string }>('SELECT article FROM task_notes GROUP BY 1 ORDER BY min(at)')
      .all();
    return rows.map(({ article }) => article);
  }

  /** Describes a task for e-mails and the console. */
  formatTask(article: string): string {
    const notes = this.listNotes(article);
    const lines = notes.map(({ action, note }) => `  > ${action}${note && `: ${toSingleLine(note)}`}`);
    return [`${article}  ${toSingleLine(notes[0]?.title ?? '')}`, ...lines].join('\n');
  }

  /** Closes the article's task. Returns whether there was one. */
  close(article: string): boolean {
    return this.store.sql('DELETE FROM task_notes WHERE article = ?').run(article).changes > 0;
  }

  private listNotes(article: string): TaskNote[] {
    return this.store
      .sql<TaskNote>(
        `SELECT title, task_notes.at, action, note FROM task_notes JOIN articles ON id = article
         WHERE article = ? ORDER BY task_notes.rowid`,
      )
      .all(article);
  }
}
