/** One reaction for each person and record. */
import type { ReactionKind } from '../../../src/account/client/community-kinds';
import { inTransaction, type DatabaseHandle } from '../../database/handle';
import type { FeedRecord } from './feed-record-store';

const GOOD: readonly ReactionKind[] = ['up', 'like', 'fire', 'wow', 'rocket', 'bull'];
const BAD: readonly ReactionKind[] = ['down', 'poop', 'clown'];

/** What it adds to the author's rating: nothing when it is their own, or on news, which nobody signs. */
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
    // Not REPLACE: that takes a row away without telling the triggers that keep the rating.
    inTransaction(this.store, () => {
      sql('DELETE FROM reactions WHERE record = ? AND account = ?').run(record.id, account);
      sql('INSERT INTO reactions VALUES (?, ?, ?, ?)').run(record.id, account, kind, pointsOf(record, account, kind));
    });
  }

  /** Leaves one of another kind, which another device has given since. */
  withdraw(record: FeedRecord, account: string, kind: ReactionKind): void {
    this.store.sql('DELETE FROM reactions WHERE record = ? AND account = ? AND kind = ?').run(record.id, account, kind);
  }
}
