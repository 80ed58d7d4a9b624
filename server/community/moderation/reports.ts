/** Reports by three different people hide a record, or a profile's photo and text, until an admin has looked. */
import { inTransaction, type DatabaseHandle } from '../../database/handle';
import type { ProfileStore } from '../profiles/profiles';
import type { FeedRecordStore } from '../records/feed-record-store';

const ENOUGH = 3;

export type Target = { record: number; profile?: null } | { profile: string; record?: null };

const ON_TARGET = '(record = @record OR profile = @profile)';
const columns = ({ record = null, profile = null }: Target) => ({ record, profile });

export class ReportStore {
  constructor(
    private readonly store: DatabaseHandle,
    private readonly records: FeedRecordStore,
    private readonly profiles: ProfileStore,
  ) {}

  isHidden({ record, profile }: Target): boolean {
    return Boolean((record ? this.records.byId(record) : this.profiles.of(profile ?? ''))?.hidden);
  }

  /** Answers whether this is the one that hid it. A person's second report on the same counts for nothing. */
  file(target: Target, reporter: string, reason: string): boolean {
    return inTransaction(this.store, () => {
      this.store
        .sql('INSERT OR IGNORE INTO reports VALUES (@record, @profile, @reporter, @reason, 0)')
        .run({ ...columns(target), reporter, reason });
      const hides = this.listReasons(target).length >= ENOUGH && !this.isHidden(target);
      if (hides) this.setHidden(target, true);
      return hides;
    });
  }

  /** Of the reports that no admin has settled. */
  listReasons(target: Target): string[] {
    return this.store
      .sql<{ reason: string }>(`SELECT reason FROM reports WHERE ${ON_TARGET} AND NOT settled ORDER BY rowid`)
      .all(columns(target))
      .map(({ reason }) => reason);
  }

  /** The most reported first. */
  waiting(): Target[] {
    return this.store
      .sql<Target>(
        'SELECT record, profile FROM reports WHERE NOT settled GROUP BY record, profile ORDER BY count(*) DESC',
      )
      .all();
  }

  hidden(): Target[] {
    return this.store
      .sql<Target>(
        `SELECT id AS record, NULL AS profile FROM records WHERE hidden
         UNION ALL SELECT NULL, account FROM profiles WHERE hidden`,
      )
      .all();
  }

  /** An admin's word: it stays hidden, or is shown. */
  settle(target: Target, hidden: boolean): void {
    inTransaction(this.store, () => {
      this.store.sql(`UPDATE reports SET settled = 1 WHERE ${ON_TARGET}`).run(columns(target));
      if (hidden !== this.isHidden(target)) this.setHidden(target, hidden);
    });
  }

  private setHidden({ record, profile }: Target, hidden: boolean): void {
    if (record) this.records.mark(record, 'hidden', hidden);
    if (profile) this.profiles.setHidden(profile, hidden);
  }
}
