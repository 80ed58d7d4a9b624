/** Stores reactions. Each user can have one reaction to a post or reply. */
import type { ReactionKind } from '../../../src/account/client/community-kinds';
import { runInTransaction, type DatabaseHandle } from '../../database/handle';
import type { FeedRecord } from './feed-record-store';

const POSITIVE_REACTIONS: readonly ReactionKind[] = ['up', 'like', 'fire', 'wow', 'rocket', 'bull'];
const NEGATIVE_REACTIONS: readonly ReactionKind[] = ['down', 'poop', 'clown'];

/**
 * Returns by how many points a reaction changes the author's rating. Reactions to the user's own texts and to news
 * posts change nothing. Reactions to replies below a news post count.
 */
function getRatingPoints(record: FeedRecord, account: string, kind: ReactionKind): number {
  if (record.account === account || (record.feed === 'news' && !record.parent)) return 0;
  return Number(POSITIVE_REACTIONS.includes(kind)) - Number(NEGATIVE_REACTIONS.includes(kind));
}

export class ReactionStore {
  constructor(private readonly store: DatabaseHandle) {}

  countReactions(record: number, viewer: string | undefined): { reactions: Record<string, number>; my: string[] } {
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

  add(record: FeedRecord, account: string, kind: ReactionKind): void {
    const { sql } = this.store;
    // REPLACE can't be used, because it deletes rows without running the triggers that update the rating.
    runInTransaction(this.store, () => {
      sql('DELETE FROM reactions WHERE record = ? AND account = ?').run(record.id, account);
      sql('INSERT INTO reactions VALUES (?, ?, ?, ?)').run(
        record.id,
        account,
        kind,
        getRatingPoints(record, account, kind),
      );
    });
  }

  /**
   * Removes a reaction. One of another kind stays, because the user may have given it on another device in the
   * meantime.
   */
  remove(record: FeedRecord, account: string, kind: ReactionKind): void {
    this.store.sql('DELETE FROM reactions WHERE record = ? AND account = ? AND kind = ?').run(record.id, account, kind);
  }
}
