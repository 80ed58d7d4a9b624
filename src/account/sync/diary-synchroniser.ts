/** Keeps this device's diary and the account's copy synchronised. It uses the app only through the given ports. */
import { SECOND } from '../../foundation/time/durations';
import { hasDiaryContent } from '../merge/backup-data';
import { replaceAccountCopyWithDiary, restoreDiaryFromAccount } from './resolve-conflict';
import type { CloudRevision } from './sync-outcome';
import { SyncError, getErrorDetails } from './sync-error';
import { handleSyncFailure, tryConsumeMergeRetry, getUploadRetryDelayMs } from './sync-failure';
import { AutomaticChangeDelay } from './initial-sync-gate';
import { runDiarySyncPass } from './sync-pass';
import type { CancelTimer, SyncPorts } from './ports';
import { saveRecoveryCopies } from './recovery';
import { QueuedSyncJob, SyncSession } from './sync-session';
import { type RevisionInfo, parseRevisionInfoWithDefaults, type SyncState } from './sync-state';
import { type UploadResult, type UploadOptions, uploadDiaryIfNeeded } from './transfer';

/** The diary is checked for changes to upload after this many milliseconds without a further change. */
export const UPLOAD_DEBOUNCE_MS = 1200;
const ANNOUNCEMENT_DELAY_MS = 80;
/** The longest time in milliseconds that `flush` waits to repeat an upload if the server limits the rate of uploads. */
const MAX_SIGN_OUT_WAIT = 20 * SECOND;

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

/** The state of a diary that was never synchronised with this account. */
const INITIAL_STATE: SyncState = {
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

export class DiarySynchroniser {
  readonly session: SyncSession;
  readonly initialSync: AutomaticChangeDelay;
  private pendingPass: Promise<void> | null = null;
  /** Cancels the delayed check for changes to upload. Null if no check is waiting. */
  private cancelChangeCheck: CancelTimer | null = null;

  /**
   * `check` is called when a scheduled sync pass is due, and must run this pass. By default the synchroniser runs the
   * pass itself.
   */
  constructor(
    private readonly ports: SyncPorts,
    check: () => unknown = () => this.check(),
  ) {
    this.session = new SyncSession(ports, () => void check());
    this.initialSync = new AutomaticChangeDelay(ports, () => this.runNewPass());
  }

  private canWork(): boolean {
    return this.session.getOwnerId() !== '';
  }

  getStatus(): SyncStatus {
    this.checkPendingChange();
    const { state, openJobs: jobs } = this.session;
    const { savedAt = null, conflict = null, newer = null, error = null, errorCode = null, skipped = null } = state;
    const flags = { signed: this.ports.account.getSessionId() !== '', dirty: Boolean(state.dirty), busy: jobs > 0 };
    return { ...parseRevisionInfoWithDefaults(state), ...flags, savedAt, conflict, newer, error, errorCode, skipped };
  }

  /** Schedules a check of the diary for changes to upload. Call this whenever the diary may have changed. */
  handleDiaryChange(): void {
    const { clock } = this.ports;
    this.session.local.invalidateHash();
    if (this.session.runningReplacements > 0 || !this.canWork()) return;
    this.cancelChangeCheck?.();
    this.cancelChangeCheck = clock.startTimer(UPLOAD_DEBOUNCE_MS, () => {
      this.cancelChangeCheck = clock.runWhenIdle(() => this.checkPendingChange());
    });
  }

  checkPendingChange(): void {
    const { session } = this;
    if (!this.cancelChangeCheck) return;
    this.cancelChangeCheck();
    this.cancelChangeCheck = null;
    if (session.runningReplacements > 0 || !this.canWork()) return;
    if (session.local.getHash() === session.state.hash) return session.updateState({ dirty: false });
    session.updateState({ dirty: true, dirtyAt: this.ports.clock.now() });
    session.schedulePass();
  }

  /**
   * Call this when a new diary replaces the old one, or when the stored diary is damaged. The diary then has no common
   * history with the account's copy. If both have different entries, the user must usually choose one of them.
   */
  startNewDiary(): void {
    const { session } = this;
    if (!this.ports.account.getSessionId()) return;
    session.cancelJobs();
    session.mergeBase.deleteAll();
    const { rev } = session.state;
    session.updateState({
      sent: [],
      marks: [],
      placing: null,
      fromNothing: false,
      ...(rev ? { unrelated: true } : { dirty: false }),
    });
  }

  /**
   * Schedules a sync pass if the server has announced a revision that is newer than this device's. The pass doesn't
   * wait for the end of a delay caused by earlier failures.
   */
  handleAnnouncedRevision(rev: number): void {
    if (rev <= (this.session.state.rev ?? 0)) return;
    this.session.backoff.until = 0;
    this.session.schedulePass(ANNOUNCEMENT_DELAY_MS);
  }

  isBackingOff(): boolean {
    return this.session.getRemainingBackoff() > 0;
  }

  private runPass(job: QueuedSyncJob): Promise<void> {
    return runDiarySyncPass(job, () => this.checkPendingChange());
  }

  /**
   * Runs a job after those that are waiting. If the job fails, the failure is handled first, for example by scheduling
   * another attempt, and then thrown.
   */
  private runJob<Value>(work: (job: QueuedSyncJob) => Promise<Value>): Promise<Value | undefined> {
    return this.session.runInQueue((job) =>
      work(job).catch((error: unknown) => {
        handleSyncFailure(job, error);
        throw error;
      }),
    );
  }

  /** Runs one sync pass or waits for the running one. Never fails. */
  check(): Promise<void> {
    if (!this.canWork()) return Promise.resolve();
    return (this.pendingPass ??= this.runJob((job) => this.runPass(job))
      .catch(() => {})
      .finally(() => (this.pendingPass = null)));
  }

  /**
   * Waits for the running sync pass and then runs another one, because the first may have missed the latest changes.
   */
  private async runNewPass(): Promise<void> {
    await this.pendingPass;
    await this.check();
  }

  private async uploadOrMerge(job: QueuedSyncJob, options: UploadOptions): Promise<UploadResult | undefined> {
    const isOrdinary = !options.resolve && !options.force;
    try {
      // An unanswered upload or an interrupted replacement must be resolved before the next upload. The account's copy
      // must be checked first if it is newer or has no common history with the diary.
      const { sent, placing, unrelated, newer, conflict } = job.state;
      const mustFirstSync = sent?.length || placing || unrelated || (newer && !conflict);
      if (!isOrdinary || !mustFirstSync) return await uploadDiaryIfNeeded(job, options);
    } catch (error) {
      const isRefused = getErrorDetails(error).code === 'conflict' && !(error instanceof SyncError);
      if (!isOrdinary || !isRefused || !tryConsumeMergeRetry(job)) throw error;
    }
    await this.runPass(job);
    const { rev, at } = parseRevisionInfoWithDefaults(job.state);
    return rev ? { rev, at } : undefined;
  }

  async upload(options: UploadOptions = {}): Promise<UploadResult | undefined> {
    if (!this.canWork()) return undefined;
    const done = this.runJob((job) => this.uploadOrMerge(job, options));
    return options.throw ? done : done.catch(() => undefined);
  }

  /** Whether the diary has changes that the account lacks, as of the last reported change. */
  hasUnsentChanges(): boolean {
    const { state, local } = this.session;
    if (state.dirty) return true;
    // An empty device must not create the account's first copy, because another device would then have a conflict.
    return local.getHash() !== state.hash && (Boolean(state.rev) || hasDiaryContent(local.getLiveData()));
  }

  /**
   * Uploads all changes immediately, even those that weren't reported with `handleDiaryChange`. Called when the app
   * becomes inactive or the user signs out. Returns nothing if no upload was needed or if it failed.
   */
  async flush(): Promise<UploadResult | undefined> {
    const { session } = this;
    if (!this.canWork()) return undefined;
    session.local.invalidateHash();
    if (!this.hasUnsentChanges()) return undefined;
    session.unschedulePass();
    return this.uploadWithRetry(this.ports.clock.now() + MAX_SIGN_OUT_WAIT);
  }

  /**
   * Uploads the diary. If the server limits the rate of uploads, tries again until `deadline`, because no later pass
   * would run after a sign-out. Returns nothing if no upload has succeeded by then.
   */
  private async uploadWithRetry(deadline: number): Promise<UploadResult | undefined> {
    const { clock } = this.ports;
    try {
      return await this.runJob((job) => this.uploadOrMerge(job, {}));
    } catch (error) {
      const retryDelay = getUploadRetryDelayMs(error);
      if (retryDelay === null || clock.now() + retryDelay > deadline) return undefined;
      await new Promise<void>((begin) => clock.startTimer(retryDelay, begin));
      return this.uploadWithRetry(deadline);
    }
  }

  /**
   * Replaces the diary with a revision of the account's copy, by default the latest one. `expectedRev` is the revision
   * that the user has seen. If it is given and another revision is downloaded, the call fails.
   */
  restore(rev?: number, expectedRev?: number): Promise<CloudRevision | undefined> {
    return this.runJob((job) => restoreDiaryFromAccount(job, { rev, expectedRev }));
  }

  /**
   * Replaces the account's copy with this device's diary. Fails if the account has a newer revision than `expectedRev`,
   * the one that the user has seen.
   */
  keepLocal(expectedRev?: number): Promise<UploadResult | undefined> {
    return this.runJob((job) => replaceAccountCopyWithDiary(job, expectedRev));
  }

  /**
   * Stores the diary as a recovery copy. Call this before a backup file replaces the diary. Does nothing if nobody is
   * signed in or the diary is empty. Doesn't wait for the queued jobs, because without a connection they take long.
   */
  async saveRecoveryCopy(): Promise<void> {
    const { local } = this.session;
    if (this.canWork() && hasDiaryContent(local.getLiveData()))
      await saveRecoveryCopies(new QueuedSyncJob(this.session), local.createBackup(), null, true);
  }

  /**
   * Runs the first synchronisation after a sign-in. `backup` is the account's latest revision as the sign-in returned
   * it.
   */
  afterSignIn(backup?: Partial<RevisionInfo> | null): Promise<SignInResult> {
    return this.syncAfterSignIn(backup).finally(() => this.initialSync.finish());
  }

  private async syncAfterSignIn(backup?: Partial<RevisionInfo> | null): Promise<SignInResult> {
    const { session } = this;
    const account = parseRevisionInfoWithDefaults(backup);
    // If the same account has signed in again with the same data key, the merge base can still be used.
    const hasAgreedCopy = session.state.hash && (await session.mergeBase.readAgreedCopy());
    // With another data key the merge base can't be decrypted, but the fingerprints and marks still show whether a copy
    // includes this diary.
    const { hash = null, hand = null, marks = [] } = session.state;
    if (!hasAgreedCopy) session.updateState({ ...INITIAL_STATE, hash, hand, marks, initialized: true });
    const hasData = hasDiaryContent(session.local.getLiveData());
    if (hasAgreedCopy || (hasData && account.rev > 0)) {
      // Without a common history there is a conflict only if the data differ.
      if (!hasAgreedCopy) session.updateState({ dirty: true, unrelated: true });
      await this.check();
      return session.state.conflict ? 'ask' : 'none';
    }
    if (!hasData && account.rev === 0) {
      session.updateState({ fromNothing: true });
      return 'none';
    }
    const result = await (hasData
      ? this.upload({ throw: true })
      : this.runJob((job) => restoreDiaryFromAccount(job, { keepsNonDiaryData: true })));
    if (!result) throw new SyncError('cancelled');
    return hasData ? 'uploaded' : 'restored';
  }
}
