/** What the synchroniser holds while the app runs: its queue of jobs, its one timer, and the two sides. */
import { MINUTE } from '../../foundation/time/durations';
import { MergeBaseStore } from './merge-base-store';
import { CloudError } from './errors';
import { LocalDiary } from './local-diary';
import { ComputedUploadLimit } from './computed-upload-limit';
import type { CancelTimer, SyncPorts } from './ports';
import type { SyncState } from './sync-state';

export const MAX_SYNC_BACKOFF = 5 * MINUTE;

/** One piece of work. It belongs to the account, the leading tab and the diary that it began with. */
export class SyncJob {
  private readonly owner: string;
  /** The whole diary has gone out. */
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

  /** Every wait goes through here: a job that lost its owner meanwhile ends without effect. */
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
  /** Waiting or running. */
  jobs = 0;
  /** While a copy is put in place, its writes are no changes. */
  applying = 0;
  /** Refused uploads since the last agreement. */
  merges = 0;
  /** Failures in a row that another try is unlikely to mend, and until when no pass begins by itself. */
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

  /** Empty while this tab has no work on the copy. */
  owner(): string {
    const identity = this.ports.account.identity();
    return identity && this.ports.account.leads() ? `${identity} ${this.era}` : '';
  }

  endJobs(): void {
    this.era++;
    this.local.changed();
  }

  /** Saves and tells only what is new: most passes find all as it was. */
  update(changes: SyncState): void {
    const { state } = this;
    const before = JSON.stringify(state);
    if (JSON.stringify(Object.assign(state, changes)) === before) return;
    this.ports.account.save();
    this.ports.page.tell();
  }

  /** Jobs run one at a time, in the order in which they were asked for. */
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

  /** How long no pass may begin by itself, ms. A clock that was put back makes it no longer. */
  backoffLeft(): number {
    const left = this.rest.until - this.ports.clock.now();
    return left > MAX_SYNC_BACKOFF ? 0 : Math.max(0, left);
  }

  /** There is one scheduled pass: this one takes its place. */
  schedule(ms = this.ports.delays().pass): void {
    this.unschedule();
    this.cancelPass = this.ports.clock.after(Math.max(ms, this.backoffLeft()), this.pass);
  }

  unschedule(): void {
    this.cancelPass?.();
  }
}
