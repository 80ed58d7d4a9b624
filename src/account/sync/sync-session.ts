/**
 * The part of the synchroniser's state that is lost when the app is closed: the queue of jobs, the timer of the next
 * sync pass, and the counters of failures and uploads.
 */
import { MINUTE } from '../../foundation/time/durations';
import { MergeBaseStore } from './merge-base-store';
import { SyncError } from './sync-error';
import { LocalDiaryForSync } from './local-diary';
import { ComputedDataUploadLimiter } from './computed-data-upload-limiter';
import type { CancelTimer, SyncPorts } from './ports';
import type { SyncState } from './sync-state';

export const MAX_SYNC_BACKOFF = 5 * MINUTE;

/**
 * One piece of work in the queue. It becomes invalid if the account or the leader tab changes, or if the user starts a
 * new diary.
 */
export class QueuedSyncJob {
  private readonly owner: string;
  /** Whether this job has begun to upload the diary, even if the upload has failed. */
  hasUploaded = false;

  constructor(readonly session: SyncSession) {
    this.owner = session.getOwnerId();
  }

  get state(): SyncState {
    return this.session.state;
  }

  isActive(): boolean {
    return this.owner !== '' && this.owner === this.session.getOwnerId();
  }

  /**
   * Waits for a promise and returns its value. Throws if this sync job has become invalid in the meantime, so that the
   * job doesn't continue with another account or diary.
   */
  async waitFor<Value>(work: Promise<Value>): Promise<Value> {
    const [outcome] = await Promise.allSettled([work]);
    if (!this.isActive()) throw new SyncError('cancelled');
    if (outcome.status === 'rejected') throw outcome.reason;
    return outcome.value;
  }
}

export class SyncSession {
  readonly local: LocalDiaryForSync;
  readonly mergeBase: MergeBaseStore;
  readonly uploadLimit = new ComputedDataUploadLimiter();
  /** The number of waiting and running jobs. */
  openJobs = 0;
  /** The number of running replacements of the diary. Writes during a replacement don't count as changes. */
  runningReplacements = 0;
  /** The number of merges after refused uploads since the last successful synchronisation. */
  mergeRetries = 0;
  /** The number of repeated failures, and the time until which no automatic pass starts. */
  backoff = { failures: 0, until: 0 };
  private ownerVersion = 0;
  private lastJob: Promise<unknown> = Promise.resolve();
  private cancelScheduledPass: CancelTimer | undefined;

  constructor(
    readonly ports: SyncPorts,
    private readonly startPass: () => void,
  ) {
    this.local = new LocalDiaryForSync(ports.diary);
    this.mergeBase = new MergeBaseStore(ports);
  }

  get state(): SyncState {
    return this.ports.account.getState();
  }

  /**
   * Returns an id of the current account and diary. A sync job stops when this id has changed since the job began.
   * Empty if this tab doesn't synchronise.
   */
  getOwnerId(): string {
    const identity = this.ports.account.getSessionId();
    return identity && this.ports.account.isLeader() ? `${identity} ${this.ownerVersion}` : '';
  }

  cancelJobs(): void {
    this.ownerVersion++;
    this.local.invalidateHash();
  }

  /** Changes the state. It is stored and reported only if something differs, because most passes change nothing. */
  updateState(changes: SyncState): void {
    const { state } = this;
    const before = JSON.stringify(state);
    if (JSON.stringify(Object.assign(state, changes)) === before) return;
    this.ports.account.save();
    this.ports.page.reportChange();
  }

  /**
   * Runs jobs one at a time, in the order of the calls. A job that has become invalid before its turn is skipped and
   * returns nothing.
   */
  runInQueue<Value>(work: (job: QueuedSyncJob) => Promise<Value>): Promise<Value | undefined> {
    const job = new QueuedSyncJob(this);
    if (++this.openJobs === 1) this.ports.page.reportChange();
    const done = this.lastJob
      .then(() => (job.isActive() ? work(job) : undefined))
      .finally(() => {
        if (--this.openJobs === 0) this.ports.page.reportChange();
      });
    this.lastJob = done.catch(() => {});
    return done;
  }

  /**
   * The rest of the back-off in milliseconds, or 0 if there is none. A back-off that seems longer than
   * `MAX_SYNC_BACKOFF` is ignored, because the device's clock was set back.
   */
  getRemainingBackoff(): number {
    const left = this.backoff.until - this.ports.clock.now();
    return left > MAX_SYNC_BACKOFF ? 0 : Math.max(0, left);
  }

  /**
   * Schedules the next pass, which replaces any pass scheduled before. The pass doesn't start before the back-off has
   * ended.
   */
  schedulePass(ms = this.ports.getDelays().pass): void {
    this.unschedulePass();
    this.cancelScheduledPass = this.ports.clock.startTimer(Math.max(ms, this.getRemainingBackoff()), this.startPass);
  }

  unschedulePass(): void {
    this.cancelScheduledPass?.();
  }
}
