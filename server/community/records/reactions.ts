/** Stores reactions. Each user can have one reaction to a post or reply. */
import type { ReactionKind } from '../../../src/account/client/community-kinds';
import { inTransaction, type DatabaseHandle } from '../../database/handle';
import type { FeedRecord } from './feed-record-store';

const GOOD: readonly ReactionKind[] = ['up', 'like', 'fire', 'wow', 'rocket', 'bull'];
const BAD: readonly ReactionKind[] = ['down', 'poop', 'clown'];

/** Returns how a reaction changes the author's rating. Reactions to one's own texts and to news don't. */
function pointsOf(record: FeedRecord, account: string, kind: ReactionKind): number {
  if (record.account === account || (record.feed === 'news' && !record.parent)) return 0;
  return Number(GOOD.includes(kind)) - Number(BAD.includes(kind));
}

export class ReactionStore {
  constructor(private readonly store: DatabaseHandle) {}

  on(record: number, viewer: string | undefined): { reactions: Record<string, number>; my: string[] } {
    const kinds = this.store
      .sql<{ kind: string; count: number; own: number }>(
        'SELECT kind, count(*) AS count, max(account IS ?) AS own FROM reactions WHERE record = ? GROUP BY kind',
      )
      .all(viewer ?? null, record);
    return {
      reactions: Object.fromEntries(kinds.map(({ kind, count }) => [kind, count])),
      my: kinds.filter(({ own }) => own).map(({ kind }) => kind),
    };
  }

  give(record: FeedRecord, account: string, kind: ReactionKind): void {
    const { sql } = this.store;
    // REPLACE can't be used, because it deletes rows without running the triggers that update the rating.
    inTransaction(this.store, () => {
      sql('DELETE FROM reactions WHERE record = ? AND account = ?').run(record.id, account);
      sql('INSERT INTO reactions VALUES (?, ?, ?, ?)').run(record.id, account, kind, pointsOf(record, account, kind));
    });
  }

  /**
   * Removes a reaction. One of another kind stays, because the user may have given it on another device in the
   * meantime.
   */
  withdraw(record: FeedRecord, account: string, kind: ReactionKind): void {
    this.store.sql('DELETE FROM reactions WHERE record = ? AND account = ? AND kind = ?').run(record.id, account, kind);
  }
}
