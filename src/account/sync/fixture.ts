/** A simulated account and devices for tests, without a browser or a server. Vitest controls the time. */
import { vi } from 'vitest';
import type { Diary } from '../../diary/types';
import { deepCopy } from '../../foundation/helpers';
import type { ErrorCode } from '../../foundation/network/error-codes';
import { createErrorWithCode } from '../server-error';
import { type BackupData, listPortfolioRecords } from '../merge/backup-data';
import { createTestBackup, doc, op } from '../merge/fixture';
import { copySharedDataToAllPortfolios } from '../merge/merge';
import type { SyncPorts } from './ports';
import { type RevisionInfo, ensureSyncState } from './sync-state';
import { type SignInResult, DiarySynchroniser } from './diary-synchroniser';

const KEPT = 3;
const ONE_WAY = 200;

const pause = (ms: number): Promise<void> => new Promise((done) => setTimeout(done, ms));
const travel = (): Promise<void> => pause(ONE_WAY);
export const advanceTestTime = (ms: number): Promise<unknown> => vi.advanceTimersByTimeAsync(ms);

export class TestAccount {
  revisions: (RevisionInfo & { data: string })[] = [];
  /** The number of attempted uploads, including refused ones. */
  uploads = 0;
  /**
   * The error with which the server refuses uploads: an error code, or only an HTTP status, as a proxy sends it. Null
   * if uploads are accepted.
   */
  refusal: ErrorCode | number | null = null;
  /**
   * An invalid response to uploads, as a proxy may send it instead of the server. Null if the server itself responds.
   */
  intruder: { says: unknown } | null = null;
  /** The last revision number. No number is used twice, even if the server has lost revisions. */
  private last = 0;

  get latest(): RevisionInfo | undefined {
    return this.revisions.at(-1);
  }

  get copy(): BackupData {
    return JSON.parse(this.revisions.at(-1)?.data ?? '') as BackupData;
  }

  /** Removes the latest `copies` revisions, as if the server were restored from an older backup. */
  putBack(copies: number): void {
    this.revisions = this.revisions.slice(0, -copies);
  }

  put(data: string, baseRev: number): RevisionInfo {
    this.uploads++;
    if (this.intruder) return this.intruder.says as RevisionInfo;
    if (typeof this.refusal === 'number') throw Object.assign(new Error(), { status: this.refusal });
    if (this.refusal) throw createErrorWithCode(this.refusal, this.refusal);
    if (baseRev !== (this.latest?.rev ?? 0)) throw createErrorWithCode('conflict', '', { body: this.latest });
    const meta = { rev: ++this.last, at: Date.now(), size: data.length };
    this.revisions = [...this.revisions, { ...meta, data }].slice(-KEPT);
    return meta;
  }

  get(rev = this.latest?.rev): RevisionInfo & { data: string } {
    const found = this.revisions.find((one) => one.rev === rev);
    if (!found) throw createErrorWithCode(this.latest ? 'conflict' : 'not_found', '', { body: this.latest });
    return found;
  }
}

export class TestDevice {
  /** The device's portfolios. The open one comes first. */
  docs: Diary[] = [doc('main')];
  sync!: DiarySynchroniser;
  bigRecords = new Map<string, string>();
  unreadable: string[] = [];
  token = 'token';
  /**
   * Whether the device has an older version of the app. Its backups lack the field `closes`, so other devices recheck
   * closed days that differ from their own.
   */
  isOld = false;
  /** How often the user was asked to resolve a conflict. */
  asked = 0;
  world = {
    online: true,
    losesAnswers: false,
    calm: true,
    locked: false,
    leads: true,
    diskFull: false,
    shelfFull: false,
    listLost: false,
    /** The duration of a download in milliseconds. */
    slow: 0,
  };
  /**
   * Ids of portfolios that this device can't read from a downloaded backup. The device keeps its own version of them,
   * if it has one.
   */
  damaged: string[] = [];
  /**
   * Functions that interrupt the synchronisation once: during the next download (`pull`) or encryption (`seal`), or
   * right before (`placing`) or after (`placed`) the diary is replaced.
   */
  during: Partial<Record<'pull' | 'seal' | 'placing' | 'placed', () => void>> = {};
  /**
   * How many more writes succeed before the app is closed, as if the system had killed it. An upload counts as a write.
   */
  writesLeft = Infinity;
  private disk = { docs: JSON.stringify(this.docs), record: '{}' };
  private run = 0;

  constructor(private readonly account: TestAccount) {
    this.begin();
  }

  get ops(): string[] {
    return this.docs.flatMap(({ ops }) => ops.map(({ id }) => id)).toSorted();
  }

  private begin(): void {
    this.docs = JSON.parse(this.disk.docs) as Diary[];
    this.sync = new DiarySynchroniser(this.ports(++this.run, JSON.parse(this.disk.record) as object));
  }

  /** Restarts the app. Everything that wasn't written is lost, and a sync pass starts. */
  restart(): void {
    this.begin();
    void this.sync.check();
  }

  signIn(): Promise<SignInResult> {
    this.token = `token ${Math.random()}`;
    return this.sync.afterSignIn(this.account.latest);
  }

  edit(change: (open: Diary) => unknown): void {
    change(this.docs[0] as Diary);
    this.write();
    this.sync.handleDiaryChange();
  }

  add(id: string): void {
    this.edit((open) => open.ops.push(op(id)));
  }

  remove(id: string): void {
    this.edit((open) => (open.ops = open.ops.filter((one) => one.id !== id)));
  }

  /** Runs one sync pass and waits until it has ended. */
  async check(): Promise<void> {
    void this.sync.check();
    await advanceTestTime(5 * ONE_WAY);
  }

  private mayWrite(run: number): boolean {
    if (run !== this.run) return false;
    if (this.writesLeft-- > 0) return true;
    this.run++;
    return false;
  }

  private write(run = this.run): boolean {
    if (this.world.diskFull || !this.mayWrite(run)) return false;
    this.disk.docs = JSON.stringify(this.docs);
    return true;
  }

  private view(): ReturnType<typeof createTestBackup> {
    const [open, ...others] = this.docs.filter(({ pfId = '' }) => !this.unreadable.includes(pfId));
    return createTestBackup(open as Diary, ...others);
  }

  private replace(copy: BackupData): void {
    if (this.world.diskFull) throw createErrorWithCode('not_applied', 'full');
    const isOpen = ({ pfId }: Diary): number => Number(pfId === this.docs[0]?.pfId);
    const docs = listPortfolioRecords(deepCopy(copySharedDataToAllPortfolios(copy))).flatMap(({ id, db }) =>
      this.damaged.includes(id) ? this.docs.filter(({ pfId }) => pfId === id) : [db as unknown as Diary],
    );
    this.docs = docs.toSorted((a, b) => isOpen(b) - isOpen(a));
    this.unreadable = [];
    this.write();
  }

  private async meanwhile<Value>(step: keyof TestDevice['during'], work: () => Value): Promise<Value> {
    const run = this.during[step];
    delete this.during[step];
    await Promise.resolve();
    run?.();
    return work();
  }

  private reach(): TestAccount {
    if (!this.world.online) throw new Error('offline');
    return this.account;
  }

  private async push(run: number, data: string, baseRev: number): Promise<RevisionInfo> {
    const account = this.reach();
    if (!this.mayWrite(run)) throw new Error('ended');
    await travel();
    const answer = account.put(data, baseRev);
    await travel();
    if (this.world.losesAnswers) this.world.online = false;
    this.reach();
    return answer;
  }

  private async pull(rev?: number): Promise<RevisionInfo & { data: string }> {
    const answer = await this.meanwhile('pull', () => this.reach().get(rev));
    if (this.world.slow) await pause(this.world.slow);
    this.reach();
    return answer;
  }

  private ports(run: number, record: object): SyncPorts {
    return {
      account: {
        getSessionId: () => (run === this.run ? this.token : ''),
        getUserId: () => 'u',
        isLeader: () => this.world.leads,
        getState: () => ensureSyncState(record),
        save: () => this.mayWrite(run) && (this.disk.record = JSON.stringify(record)),
      },
      server: {
        fetchLatestRevision: async () => this.reach().latest,
        pull: (rev) => this.pull(rev),
        push: (data, baseRev) => this.push(run, data, baseRev),
        seal: (value) => this.meanwhile('seal', () => JSON.stringify(value)),
        open: async (data) =>
          data.startsWith('{') ? JSON.parse(data) : Promise.reject(createErrorWithCode('decrypt', '')),
        errorText: String,
      },
      diary: {
        getLiveData: () => this.view(),
        createBackup: () => ({ ...deepCopy(this.view()), ...(!this.isOld && { closes: 'graded' }) }),
        listPortfolioIds: () => (this.world.listLost ? null : this.docs.map(({ pfId = '' }) => pfId)),
        isWritten: async () => this.write(run),
        replace: async (copy) => {
          await this.meanwhile('placing', () => run === this.run && this.replace(copy));
          await this.meanwhile('placed', () => {});
        },
      },
      storage: {
        saveBig: async (name, value) =>
          !this.world.shelfFull && this.mayWrite(run) && Boolean(this.bigRecords.set(name, JSON.stringify(value))),
        loadBig: async (name) => JSON.parse(this.bigRecords.get(name) ?? 'null'),
        clearBig: async (name) => this.mayWrite(run) && this.bigRecords.delete(name),
      },
      clock: {
        now: () => Date.now(),
        startTimer(ms, act) {
          const timer = setTimeout(act, ms);
          return () => clearTimeout(timer);
        },
        runWhenIdle(act) {
          const timer = setTimeout(act);
          return () => clearTimeout(timer);
        },
      },
      page: {
        canReplaceDiary: () => this.world.calm,
        isLocked: () => this.world.locked,
        reportChange() {},
        offerChoice: () => void this.asked++,
      },
      getDelays: () => ({ pass: 1500, retry: 5000 }),
    };
  }
}

/** Moves the clock forward by one second, which is enough for a sync pass, and returns the result of `work`. */
export async function waitUntilFinished<Value>(work: Promise<Value>): Promise<Value> {
  work.catch(() => {});
  await advanceTestTime(5 * ONE_WAY);
  return work;
}

/**
 * Creates an account and three synchronised devices. Each device has two portfolios: the open one with the operations
 * "a" and "b", and another one with "z".
 */
export async function createSyncedDevices(
  more: Partial<Diary> = {},
): Promise<[TestAccount, TestDevice, TestDevice, TestDevice]> {
  const account = new TestAccount();
  const devices = [new TestDevice(account), new TestDevice(account), new TestDevice(account)] as const;
  devices[0].docs = deepCopy([
    doc('main', { ...more, ops: [op('a'), op('b')] }),
    doc('p1', { ...more, ops: [op('z')] }),
  ]);
  for (const device of devices) await waitUntilFinished(device.sync.afterSignIn(account.latest));
  return [account, ...devices];
}
