/**
 * Stores users' reports of posts, replies and profiles. After three reports the content is hidden until an admin
 * decides. Of a profile only the photo and text are hidden.
 */
import { runInTransaction, type DatabaseHandle } from '../../database/handle';
import type { ProfileStore } from '../profiles/profile-store';
import type { FeedRecordStore } from '../records/feed-record-store';

const REPORTS_TO_HIDE = 3;

export type ReportTarget = { record: number; profile?: null } | { profile: string; record?: null };

const IS_TARGET = '(record = @record OR profile = @profile)';
const toColumns = ({ record = null, profile = null }: ReportTarget) => ({ record, profile });

export class ReportStore {
  constructor(
    private readonly store: DatabaseHandle,
    private readonly records: FeedRecordStore,
    private readonly profiles: ProfileStore,
  ) {}

  isHidden({ record, profile }: ReportTarget): boolean {
    return Boolean((record ? this.records.findById(record) : this.profiles.getProfile(profile ?? ''))?.hidden);
  }

  /**
   * Adds a report. Returns whether it caused the content to be hidden. A second report by the same user on the same
   * content is ignored.
   */
  add(target: ReportTarget, reporter: string, reason: string): boolean {
    return runInTransaction(this.store, () => {
      this.store
        .sql('INSERT OR IGNORE INTO reports VALUES (@record, @profile, @reporter, @reason, 0)')
        .run({ ...toColumns(target), reporter, reason });
      const shouldHide = this.listReasons(target).length >= REPORTS_TO_HIDE && !this.isHidden(target);
      if (shouldHide) this.setHidden(target, true);
      return shouldHide;
    });
  }

  /** Returns the reasons of the reports on this content that no admin has decided on yet, the oldest report first. */
  listReasons(target: ReportTarget): string[] {
    return this.store
      .sql<{ reason: string }>(`SELECT reason FROM reports WHERE ${IS_TARGET} AND NOT settled ORDER BY rowid`)
      .all(toColumns(target))
      .map(({ reason }) => reason);
  }

  /** Returns the reported content on which no admin has decided yet, the most reported first. */
  listUnsettled(): ReportTarget[] {
    return this.store
      .sql<ReportTarget>(
        'SELECT record, profile FROM reports WHERE NOT settled GROUP BY record, profile ORDER BY count(*) DESC',
      )
      .all();
  }

  listHidden(): ReportTarget[] {
    return this.store
      .sql<ReportTarget>(
        `SELECT id AS record, NULL AS profile FROM records WHERE hidden
         UNION ALL SELECT NULL, account FROM profiles WHERE hidden`,
      )
      .all();
  }

  /** Stores an admin's decision on reported content, and hides or shows the content accordingly. */
  settle(target: ReportTarget, hidden: boolean): void {
    runInTransaction(this.store, () => {
      this.store.sql(`UPDATE reports SET settled = 1 WHERE ${IS_TARGET}`).run(toColumns(target));
      if (hidden !== this.isHidden(target)) this.setHidden(target, hidden);
    });
  }

  private setHidden({ record, profile }: ReportTarget, hidden: boolean): void {
    if (record) this.records.setFlag(record, 'hidden', hidden);
    if (profile) this.profiles.setHidden(profile, hidden);
  }
}
