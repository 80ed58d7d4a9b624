/**
 * Stores reports. After three users have reported a post, a reply or a profile's photo and text, it is hidden until an
 * admin decides.
 */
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

  /**
   * Adds a report. Returns whether it caused the content to be hidden. A second report by the same user on the same
   * content is ignored.
   */
  file(target: Target, reporter: string, reason: string): boolean {
    return inTransaction(this.store, () => {
      this.store
        .sql('INSERT OR IGNORE INTO reports VALUES (@record, @profile, @reporter, @reason, 0)')
        .run({ ...columns(target), reporter, reason });
      const shouldHide = this.listReasons(target).length >= ENOUGH && !this.isHidden(target);
      if (shouldHide) this.setHidden(target, true);
      return shouldHide;
    });
  }

  /** Returns the reasons of all reports that no admin has decided on. */
  listReasons(target: Target): string[] {
    return this.store
      .sql<{ reason: string }>(`SELECT reason FROM reports WHERE ${ON_TARGET} AND NOT settled ORDER BY rowid`)
      .all(columns(target))
      .map(({ reason }) => reason);
  }

  /** Returns what was reported and has no decision yet, the most reported first. */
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

  /** Stores an admin's decision: the content stays hidden, or is shown again. */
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
