/**
 * Stores the merge base, which is the last copy that both the account and this device had, and uploaded copies that may
 * become it. All are encrypted with the account's data key. They stay after a sign-out, but only the same account can
 * use them.
 */
import { arrayOrEmpty } from '../../foundation/type-guards';
import type { BackupData } from '../merge/backup-data';
import type { SyncPorts } from './ports';

export const MERGE_BASE_PREFIXES = ['qz-cloud-base-', 'qz-cloud-sent-'] as const;

interface SentCopy {
  hash: string;
  data: string;
}

interface Kept {
  rev: number;
  hash: string;
  data: string;
  /**
   * Older versions stored the copy unencrypted here instead of in `data`. It is replaced by the next sync pass that
   * finds no changes.
   */
  obj?: BackupData;
}

export class MergeBaseStore {
  /**
   * The revision and fingerprint of the stored merge base. It lets the frequent sync passes check for the base without
   * reading several megabytes.
   */
  private there = '';

  constructor(private readonly ports: SyncPorts) {}

  private names(): [base: string, sent: string] {
    const user = this.ports.account.userId();
    return [MERGE_BASE_PREFIXES[0] + user, MERGE_BASE_PREFIXES[1] + user];
  }

  private stamp({ rev, hash }: { rev?: number; hash?: string | null }): string {
    return `${this.ports.account.identity()} ${rev} ${hash}`;
  }

  private async opened(storedBase: Kept | null): Promise<BackupData | null> {
    if (!storedBase?.data) return storedBase?.obj ?? null;
    return (await this.ports.server.open(storedBase.data).catch(() => null)) as BackupData | null;
  }

  /** Returns the merge base, if it has the given revision or none is given. */
  async read(rev?: number): Promise<BackupData | null> {
    const storedBase = await this.ports.shelf.loadBig<Kept>(this.names()[0]);
    return rev === undefined || storedBase?.rev === rev ? this.opened(storedBase) : null;
  }

  private async found(): Promise<Kept | null> {
    const { rev, hash } = this.ports.account.state();
    const stamp = this.stamp({ rev, hash });
    const storedBase = rev ? await this.ports.shelf.loadBig<Kept>(this.names()[0]) : null;
    const found = storedBase?.rev === rev && storedBase?.hash === hash ? storedBase : null;
    this.there = found?.data ? stamp : '';
    return found;
  }

  async agreed(): Promise<BackupData | null> {
    return this.opened(await this.found());
  }

  async exists(): Promise<boolean> {
    return this.there === this.stamp(this.ports.account.state()) || Boolean((await this.found())?.data);
  }

  /**
   * Whether the stored merge base is older than the last synchronisation, because the app was closed before the new one
   * was written. A missing or newer merge base means that the browser has lost data.
   */
  async isBehind(): Promise<boolean> {
    const storedBase = await this.ports.shelf.loadBig<Kept>(this.names()[0]);
    return storedBase !== null && storedBase.rev < (this.ports.account.state().rev ?? 0);
  }

  /** Stores the merge base. If this fails, no data are lost, but changes on both sides become a conflict. */
  async keep({ rev, hash, data }: Kept): Promise<void> {
    const stamp = this.stamp({ rev, hash });
    const [base, sent] = this.names();
    // The base is written before the uploaded copies are deleted, because they may be the only source of the base until
    // then.
    const [saved] = await Promise.all([
      this.ports.shelf.saveBig(base, { rev, hash, data }),
      this.ports.shelf.clearBig(sent),
    ]);
    this.there = saved ? stamp : '';
  }

  private async allSent(): Promise<SentCopy[]> {
    return arrayOrEmpty(await this.ports.shelf.loadBig(this.names()[1])) as SentCopy[];
  }

  /**
   * Stores an uploaded copy beside those of other uploads without a response. If there isn't enough space for all, only
   * this one is stored.
   */
  async keepSent(sent: SentCopy, unansweredHashes: readonly string[]): Promise<void> {
    const isUnanswered = ({ hash }: SentCopy): boolean => hash !== sent.hash && unansweredHashes.includes(hash);
    const otherCopies = unansweredHashes.length > 0 ? (await this.allSent()).filter(isUnanswered) : [];
    const { shelf } = this.ports;
    const [, name] = this.names();
    if (!(await shelf.saveBig(name, [...otherCopies, sent])) && otherCopies.length > 0)
      await shelf.saveBig(name, [sent]);
  }

  async sent(hash: string): Promise<{ obj: BackupData; data: string } | null> {
    const data = (await this.allSent()).find((one) => one.hash === hash)?.data;
    const obj = data && (await this.opened({ rev: 0, hash, data }));
    return obj ? { obj, data } : null;
  }

  drop(): void {
    this.there = '';
    for (const name of this.names()) void this.ports.shelf.clearBig(name);
  }
}
