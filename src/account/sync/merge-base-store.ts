/**
 * Stores the merge base, which is the last copy that both the account and this device had. Also stores uploaded copies
 * until the server has confirmed them, because one of them may become the merge base.
 * All copies are encrypted with the account's data key. They stay after a sign-out, but only the same account can use
 * them.
 */
import { arrayOrEmpty } from '../../foundation/type-guards';
import type { BackupData } from '../merge/backup-data';
import type { SyncPorts } from './ports';

export const MERGE_BASE_PREFIXES = ['qz-cloud-base-', 'qz-cloud-sent-'] as const;

interface SentCopy {
  hash: string;
  data: string;
}

interface StoredMergeBase {
  rev: number;
  hash: string;
  data: string;
  /**
   * The unencrypted merge base, as older versions of the app stored it. The next sync pass that finds no changes
   * replaces it with an encrypted one in `data`.
   */
  obj?: BackupData;
}

export class MergeBaseStore {
  /**
   * Identifies the stored merge base by its session, revision and fingerprint. With this text, the frequent sync passes
   * can tell that the merge base exists without reading several megabytes. Empty if no merge base is known to be
   * stored.
   */
  private storedStamp = '';

  constructor(private readonly ports: SyncPorts) {}

  private getRecordNames(): [base: string, sent: string] {
    const user = this.ports.account.getUserId();
    return [MERGE_BASE_PREFIXES[0] + user, MERGE_BASE_PREFIXES[1] + user];
  }

  private buildStamp({ rev, hash }: { rev?: number; hash?: string | null }): string {
    return `${this.ports.account.getSessionId()} ${rev} ${hash}`;
  }

  private async decryptCopy(storedBase: StoredMergeBase | null): Promise<BackupData | null> {
    if (!storedBase?.data) return storedBase?.obj ?? null;
    return (await this.ports.server.open(storedBase.data).catch(() => null)) as BackupData | null;
  }

  /**
   * Returns the merge base, which is the last copy of the diary that both the account and this device had. Returns null
   * if there is none, if it can't be decrypted, or if its revision isn't `rev`.
   */
  async read(rev?: number): Promise<BackupData | null> {
    const storedBase = await this.ports.storage.loadBig<StoredMergeBase>(this.getRecordNames()[0]);
    return rev === undefined || storedBase?.rev === rev ? this.decryptCopy(storedBase) : null;
  }

  private async findStoredBase(): Promise<StoredMergeBase | null> {
    const { rev, hash } = this.ports.account.getState();
    const stamp = this.buildStamp({ rev, hash });
    const storedBase = rev ? await this.ports.storage.loadBig<StoredMergeBase>(this.getRecordNames()[0]) : null;
    const found = storedBase?.rev === rev && storedBase?.hash === hash ? storedBase : null;
    this.storedStamp = found?.data ? stamp : '';
    return found;
  }

  async readAgreedCopy(): Promise<BackupData | null> {
    return this.decryptCopy(await this.findStoredBase());
  }

  async exists(): Promise<boolean> {
    return (
      this.storedStamp === this.buildStamp(this.ports.account.getState()) ||
      Boolean((await this.findStoredBase())?.data)
    );
  }

  /**
   * Whether the stored merge base is older than the last synchronisation, for example because the app was closed before
   * the new one was stored. Returns false if there is no merge base.
   */
  async isBehind(): Promise<boolean> {
    const storedBase = await this.ports.storage.loadBig<StoredMergeBase>(this.getRecordNames()[0]);
    return storedBase !== null && storedBase.rev < (this.ports.account.getState().rev ?? 0);
  }

  /**
   * Stores the merge base, which is the last copy of the diary that both the account and this device had. Also deletes
   * the stored copies of earlier uploads. If storing fails, no data are lost, but later changes on two devices may
   * cause a conflict.
   */
  async save({ rev, hash, data }: StoredMergeBase): Promise<void> {
    const stamp = this.buildStamp({ rev, hash });
    const [base, sent] = this.getRecordNames();
    // The two writes are carried out in this order. Until the base is written, the uploaded copies may be its only
    // source.
    const [saved] = await Promise.all([
      this.ports.storage.saveBig(base, { rev, hash, data }),
      this.ports.storage.clearBig(sent),
    ]);
    this.storedStamp = saved ? stamp : '';
  }

  private async readSentCopies(): Promise<SentCopy[]> {
    return arrayOrEmpty(await this.ports.storage.loadBig(this.getRecordNames()[1])) as SentCopy[];
  }

  /**
   * Stores the copy of the diary that is about to be uploaded. Copies from earlier uploads that got no response are
   * kept as well, unless there isn't enough space for all.
   */
  async saveSentCopy(sent: SentCopy, unansweredHashes: readonly string[]): Promise<void> {
    const isUnanswered = ({ hash }: SentCopy): boolean => hash !== sent.hash && unansweredHashes.includes(hash);
    const otherCopies = unansweredHashes.length > 0 ? (await this.readSentCopies()).filter(isUnanswered) : [];
    const { storage: shelf } = this.ports;
    const [, name] = this.getRecordNames();
    if (!(await shelf.saveBig(name, [...otherCopies, sent])) && otherCopies.length > 0)
      await shelf.saveBig(name, [sent]);
  }

  async readSentCopy(hash: string): Promise<{ obj: BackupData; data: string } | null> {
    const data = (await this.readSentCopies()).find((one) => one.hash === hash)?.data;
    const obj = data && (await this.decryptCopy({ rev: 0, hash, data }));
    return obj ? { obj, data } : null;
  }

  deleteAll(): void {
    this.storedStamp = '';
    for (const name of this.getRecordNames()) void this.ports.storage.clearBig(name);
  }
}
