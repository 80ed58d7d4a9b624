/** The synchroniser's state while the app runs: the queue of jobs, the timer of the next sync pass, and both sides. */
import { MINUTE } from '../../foundation/time/durations';
import { MergeBaseStore } from './merge-base-store';
import { CloudError } from './errors';
import { LocalDiary } from './local-diary';
import { ComputedUploadLimit } from './computed-upload-limit';
import type { CancelTimer, SyncPorts } from './ports';
import type { SyncState } from './sync-state';

export const MAX_SYNC_BACKOFF = 5 * MINUTE;

/** One piece of work in the queue. It becomes invalid if the account, the leader tab or the diary changes. */
export class SyncJob {
  private readonly owner: string;
  /** Whether this job has uploaded the diary. */
  hasSent = false;

  constructor(readonly session: SyncSession) {
    this.owner = session.owner();
  }

  get state(): SyncState {
    return this.session.state;
  }

  isActive(): boolean {
    return this.owner !== '' && this.owner === this.session.owner();
  }

  /**
   * Waits for a promise and fails if the job has become invalid meanwhile. Every `await` of a job uses this function.
   */
  async wait<Value>(work: Promise<Value>): Promise<Value> {
    const [outcome] = await Promise.allSettled([work]);
    if (!this.isActive()) throw new CloudError('cancelled');
    if (outcome.status === 'rejected') throw outcome.reason;
    return outcome.value;
  }
}

export class SyncSession {
  readonly local: LocalDiary;
  readonly base: MergeBaseStore;
  readonly uploadLimit = new ComputedUploadLimit();
  /** The number of waiting and running jobs. */
  jobs = 0;
  /** The number of running replacements of the diary. Writes during a replacement don't count as changes. */
  applying = 0;
  /** The number of merges after refused uploads since the last successful synchronisation. */
  merges = 0;
  /** The number of repeated failures, and the time until which no automatic pass starts. */
  rest = { failures: 0, until: 0 };
  private era = 0;
  private last: Promise<unknown> = Promise.resolve();
  private cancelPass: CancelTimer | undefined;

  constructor(
    readonly ports: SyncPorts,
    private readonly pass: () => void,
  ) {
    this.local = new LocalDiary(ports.diary);
    this.base = new MergeBaseStore(ports);
  }

  get state(): SyncState {
    return this.ports.account.state();
  }

  /** Identifies the account and diary to which jobs belong. Empty if this tab doesn't synchronise. */
  owner(): string {
    const identity = this.ports.account.identity();
    return identity && this.ports.account.leads() ? `${identity} ${this.era}` : '';
  }

  endJobs(): void {
    this.era++;
    this.local.changed();
  }

  /** Changes the state. It is stored and reported only if something differs, because most passes change nothing. */
  update(changes: SyncState): void {
    const { state } = this;
    const before = JSON.stringify(state);
    if (JSON.stringify(Object.assign(state, changes)) === before) return;
    this.ports.account.save();
    this.ports.page.tell();
  }

  /** Runs jobs one at a time, in the order of the calls. */
  queue<Value>(work: (job: SyncJob) => Promise<Value>): Promise<Value | undefined> {
    const job = new SyncJob(this);
    if (++this.jobs === 1) this.ports.page.tell();
    const done = this.last
      .then(() => (job.isActive() ? work(job) : undefined))
      .finally(() => {
        if (--this.jobs === 0) this.ports.page.tell();
      });
    this.last = done.catch(() => {});
    return done;
  }

  /** The rest of the back-off in milliseconds. Setting the device's clock back doesn't make it longer. */
  backoffLeft(): number {
    const left = this.rest.until - this.ports.clock.now();
    return left > MAX_SYNC_BACKOFF ? 0 : Math.max(0, left);
  }

  /** Schedules the next pass and replaces a pass scheduled before. */
  schedule(ms = this.ports.delays().pass): void {
    this.unschedule();
    this.cancelPass = this.ports.clock.after(Math.max(ms, this.backoffLeft()), this.pass);
  }

  unschedule(): void {
    this.cancelPass?.();
  }
}
