/** Keeps one device and the account's copy in step. All that it touches is given to it. */
import { SECOND } from '../../foundation/time/durations';
import { hasDiaryContent } from '../merge/backup-data';
import { keepLocal, restore } from './resolve-conflict';
import type { CloudRevision } from './sync-outcome';
import { CloudError, errorDetails } from './errors';
import { handleSyncFailure, canRetryWithMerge, getUploadRetryDelay } from './sync-failure';
import { InitialSyncGate } from './initial-sync-gate';
import { runSyncPass } from './sync-pass';
import type { CancelTimer, SyncPorts } from './ports';
import { type SyncJob, SyncSession } from './sync-session';
import { type RevisionInfo, parseRevisionInfo, type SyncState } from './sync-state';
import { type UploadResult, type UploadOptions, uploadIfNeeded } from './transfer';

/** The quiet time after the last change before the diary is looked at. */
export const SETTLE = 1200;
const HINT = 80;
/** How long a sign-out waits for a server that has just taken several uploads. */
const LONGEST_TURN = 20 * SECOND;

export interface SyncStatus {
  signed: boolean;
  rev: number;
  at: number | null;
  savedAt: number | null;
  size: number;
  dirty: boolean;
  busy: boolean;
  conflict: RevisionInfo | null;
  newer: RevisionInfo | null;
  error: string | null;
  errorCode: string | null;
  skipped: 'empty' | null;
}

export type SignInResult = 'restored' | 'ask' | 'uploaded' | 'none';

/** Of a diary that never agreed on anything with this account. */
const UNKNOWN: SyncState = {
  rev: 0,
  hash: null,
  hand: null,
  conflict: null,
  newer: null,
  dirty: false,
  legacy: false,
  unrelated: false,
  fromNothing: false,
  skipped: null,
  placing: null,
  sent: [],
  marks: [],
};

export class Synchroniser {
  readonly session: SyncSession;
  readonly firstLook: InitialSyncGate;
  private pending: Promise<void> | null = null;
  /** Set while a change waits to be looked at. */
  private cancelLook: CancelTimer | null = null;

  /** `check` is how a scheduled pass is asked for. */
  constructor(
    private readonly ports: SyncPorts,
    check: () => unknown = () => this.check(),
  ) {
    this.session = new SyncSession(ports, () => void check());
    this.firstLook = new InitialSyncGate(ports, () => this.checkAfresh());
  }

  private working(): boolean {
    return this.session.owner() !== '';
  }

  status(): SyncStatus {
    this.settle();
    const { state, jobs } = this.session;
    const { savedAt = null, conflict = null, newer = null, error = null, errorCode = null, skipped = null } = state;
    const flags = { signed: this.ports.account.identity() !== '', dirty: Boolean(state.dirty), busy: jobs > 0 };
    return { ...parseRevisionInfo(state), ...flags, savedAt, conflict, newer, error, errorCode, skipped };
  }

  /** The diary's data may have changed. */
  changed(): void {
    const { clock } = this.ports;
    this.session.local.changed();
    if (this.session.applying > 0 || !this.working()) return;
    this.cancelLook?.();
    this.cancelLook = clock.after(SETTLE, () => {
      this.cancelLook = clock.whenIdle(() => this.settle());
    });
  }

  settle(): void {
    const { session } = this;
    if (!this.cancelLook) return;
    this.cancelLook();
    this.cancelLook = null;
    if (session.applying > 0 || !this.working()) return;
    if (session.local.hash() === session.state.hash) return session.update({ dirty: false });
    session.update({ dirty: true, dirtyAt: this.ports.clock.now() });
    session.schedule();
  }

  /** The diary that begins now didn't grow out of the agreed copy: its first difference from the account is a conflict. */
  begunAnew(): void {
    const { session } = this;
    if (!this.ports.account.identity()) return;
    session.endJobs();
    session.base.drop();
    const { rev } = session.state;
    session.update({
      sent: [],
      marks: [],
      placing: null,
      fromNothing: false,
      ...(rev ? { unrelated: true } : { dirty: false }),
    });
  }

  /** The account has announced a revision. It may mend what the passes rest from. */
  heard(rev: number): void {
    if (rev <= (this.session.state.rev ?? 0)) return;
    this.session.rest.until = 0;
    this.session.schedule(HINT);
  }

  resting(): boolean {
    return this.session.backoffLeft() > 0;
  }

  private pass(job: SyncJob): Promise<void> {
    return runSyncPass(job, () => this.settle());
  }

  /** A job whose failure is noted in the state and passed on. */
  private attempt<Value>(work: (job: SyncJob) => Promise<Value>): Promise<Value | undefined> {
    return this.session.queue((job) =>
      work(job).catch((error: unknown) => {
        handleSyncFailure(job, error);
        throw error;
      }),
    );
  }

  /** One pass; callers share one that is under way. Never fails. */
  check(): Promise<void> {
    if (!this.working()) return Promise.resolve();
    return (this.pending ??= this.attempt((job) => this.pass(job))
      .catch(() => {})
      .finally(() => (this.pending = null)));
  }

  /** A pass that was under way before may know of nothing since. */
  private async checkAfresh(): Promise<void> {
    await this.pending;
    await this.check();
  }

  private async sendOrMerge(job: SyncJob, options: UploadOptions): Promise<UploadResult | undefined> {
    const plain = !options.resolve && !options.force;
    try {
      // What became of an unanswered upload or a replacement cut short is found out before another upload goes, and so
      // is what the account holds when the diary didn't grow out of it, or has still to take over a newer copy.
      const { sent, placing, unrelated, newer, conflict } = job.state;
      const isBehind = sent?.length || placing || unrelated || (newer && !conflict);
      if (!plain || !isBehind) return await uploadIfNeeded(job, options);
    } catch (error) {
      const refused = errorDetails(error).code === 'conflict' && !(error instanceof CloudError);
      if (!plain || !refused || !canRetryWithMerge(job)) throw error;
    }
    await this.pass(job);
    const { rev, at } = parseRevisionInfo(job.state);
    return rev ? { rev, at } : undefined;
  }

  async upload(options: UploadOptions = {}): Promise<UploadResult | undefined> {
    if (!this.working()) return undefined;
    const done = this.attempt((job) => this.sendOrMerge(job, options));
    return options.throw ? done : done.catch(() => undefined);
  }

  /** Whether the diary holds what the account doesn't, as of the last change that was reported. */
  isAhead(): boolean {
    const { state, local } = this.session;
    if (state.dirty) return true;
    // A device that has nothing yet must not give the account a first copy that another one then has to answer for.
    return local.hash() !== state.hash && (Boolean(state.rev) || hasDiaryContent(local.view()));
  }

  /** Uploads that now, and whatever wasn't reported: the app leaves the screen, or the person signs out. */
  async flush(): Promise<UploadResult | undefined> {
    const { session } = this;
    if (!this.working()) return undefined;
    session.local.changed();
    if (!this.isAhead()) return undefined;
    session.unschedule();
    return this.sendPatiently(this.ports.clock.now() + LONGEST_TURN);
  }

  /** After a sign-out no later pass would send it. */
  private async sendPatiently(until: number): Promise<UploadResult | undefined> {
    const { clock } = this.ports;
    try {
      return await this.attempt((job) => this.sendOrMerge(job, {}));
    } catch (error) {
      const turn = getUploadRetryDelay(error);
      if (turn === null || clock.now() + turn > until) return undefined;
      await new Promise<void>((begin) => clock.after(turn, begin));
      return this.sendPatiently(until);
    }
  }

  restore(rev?: number, expected?: number): Promise<CloudRevision | undefined> {
    return this.attempt((job) => restore(job, { rev, expected }));
  }

  keepLocal(expected?: number): Promise<UploadResult | undefined> {
    return this.attempt((job) => keepLocal(job, expected));
  }

  /** `backup` is the account's copy as the sign-in named it. */
  afterSignIn(backup?: Partial<RevisionInfo> | null): Promise<SignInResult> {
    return this.settleSignIn(backup).finally(() => this.firstLook.end());
  }

  private async settleSignIn(backup?: Partial<RevisionInfo> | null): Promise<SignInResult> {
    const { session } = this;
    const account = parseRevisionInfo(backup);
    // The same account again, with the same key: the two sides still have what they agreed on.
    const goesOn = session.state.hash && (await session.base.agreed());
    // With another key nothing of that can be opened, but the diary still tells whether a copy grew out of it.
    const { hash = null, hand = null, marks = [] } = session.state;
    if (!goesOn) session.update({ ...UNKNOWN, hash, hand, marks, initialized: true });
    const hasData = hasDiaryContent(session.local.view());
    if (goesOn || (hasData && account.rev > 0)) {
      // Without an agreement, what both sides hold alike is no question.
      if (!goesOn) session.update({ dirty: true, unrelated: true });
      await this.check();
      return session.state.conflict ? 'ask' : 'none';
    }
    if (!hasData && account.rev === 0) {
      session.update({ fromNothing: true });
      return 'none';
    }
    const done = await (hasData ? this.upload({ throw: true }) : this.attempt((job) => restore(job, { joins: true })));
    if (!done) throw new CloudError('cancelled');
    return hasData ? 'uploaded' : 'restored';
  }
}
