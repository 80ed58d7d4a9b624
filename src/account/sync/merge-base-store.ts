/**
 * The copy that both sides last agreed on, and those on their way of which each may become it. All are sealed with the
 * account's data key: they outlive a sign-out, and only the same account goes on from them.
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
  /** In place of `data`: older versions kept it in the clear. It serves until the next pass that finds nothing to do. */
  obj?: BackupData;
}

export class MergeBaseStore {
  /** The revision and fingerprint known to be on the shelf: a pass every few seconds must not read megabytes. */
  private there = '';

  constructor(private readonly ports: SyncPorts) {}

  private names(): [base: string, sent: string] {
    const user = this.ports.account.userId();
    return [MERGE_BASE_PREFIXES[0] + user, MERGE_BASE_PREFIXES[1] + user];
  }

  private stamp({ rev, hash }: { rev?: number; hash?: string | null }): string {
    return `${this.ports.account.identity()} ${rev} ${hash}`;
  }

  private async opened(kept: Kept | null): Promise<BackupData | null> {
    if (!kept?.data) return kept?.obj ?? null;
    return (await this.ports.server.open(kept.data).catch(() => null)) as BackupData | null;
  }

  /** Of any revision when none is named. */
  async read(rev?: number): Promise<BackupData | null> {
    const kept = await this.ports.shelf.loadBig<Kept>(this.names()[0]);
    return rev === undefined || kept?.rev === rev ? this.opened(kept) : null;
  }

  private async found(): Promise<Kept | null> {
    const { rev, hash } = this.ports.account.state();
    const stamp = this.stamp({ rev, hash });
    const kept = rev ? await this.ports.shelf.loadBig<Kept>(this.names()[0]) : null;
    const found = kept?.rev === rev && kept?.hash === hash ? kept : null;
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
   * An older one is there: the app was ended after it had noted an agreement, and before it had written the copy. Where there
   * is none the browser may have lost the diary, too, and where there is a later one it has lost the note.
   */
  async isBehind(): Promise<boolean> {
    const kept = await this.ports.shelf.loadBig<Kept>(this.names()[0]);
    return kept !== null && kept.rev < (this.ports.account.state().rev ?? 0);
  }

  /** A failure costs no data: without a base, two changed sides are a conflict. */
  async keep({ rev, hash, data }: Kept): Promise<void> {
    const stamp = this.stamp({ rev, hash });
    const [base, sent] = this.names();
    // Until the base is written, what was sent may be all that is left of it.
    const [saved] = await Promise.all([
      this.ports.shelf.saveBig(base, { rev, hash, data }),
      this.ports.shelf.clearBig(sent),
    ]);
    this.there = saved ? stamp : '';
  }

  private async allSent(): Promise<SentCopy[]> {
    return arrayOrEmpty(await this.ports.shelf.loadBig(this.names()[1])) as SentCopy[];
  }

  /** Beside those of the uploads that are still without an answer. Where all don't fit, the latest is kept. */
  async keepSent(sent: SentCopy, unanswered: readonly string[]): Promise<void> {
    const isOpen = ({ hash }: SentCopy): boolean => hash !== sent.hash && unanswered.includes(hash);
    const others = unanswered.length > 0 ? (await this.allSent()).filter(isOpen) : [];
    const { shelf } = this.ports;
    const [, name] = this.names();
    if (!(await shelf.saveBig(name, [...others, sent])) && others.length > 0) await shelf.saveBig(name, [sent]);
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
