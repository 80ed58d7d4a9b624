/** The copy that both sides last agreed on, and the one on its way that may become it. Both are diaries in the clear. */
import type { Copy } from '../merge/copy';
import type { Ports } from './ports';

export const CLEAR_COPIES = ['qz-cloud-base-', 'qz-cloud-sent-'] as const;

interface Kept {
  rev: number;
  hash: string;
  obj: Copy;
}

export class BaseCopy {
  /** The revision and fingerprint known to be on the shelf: a pass every few seconds must not read megabytes. */
  private there = '';

  constructor(private readonly ports: Ports) {}

  private names(): [base: string, sent: string] {
    const user = this.ports.account.userId();
    return [CLEAR_COPIES[0] + user, CLEAR_COPIES[1] + user];
  }

  private stamp({ rev, hash }: { rev?: number; hash?: string | null }): string {
    return `${this.ports.account.identity()} ${rev} ${hash}`;
  }

  /** Of any revision when none is named. */
  async read(rev?: number): Promise<Kept | null> {
    const kept = await this.ports.shelf.loadBig<Kept>(this.names()[0]);
    return kept?.obj && (rev === undefined || kept.rev === rev) ? kept : null;
  }

  async agreed(): Promise<Copy | null> {
    const { rev, hash } = this.ports.account.state();
    const stamp = this.stamp({ rev, hash });
    const kept = rev ? await this.read(rev) : null;
    const found = kept !== null && kept.hash === hash;
    this.there = found ? stamp : '';
    return found ? kept.obj : null;
  }

  async exists(): Promise<boolean> {
    return this.there === this.stamp(this.ports.account.state()) || (await this.agreed()) !== null;
  }

  /** A failure costs no data: without a base, two changed sides are a conflict. */
  async keep(kept: Kept): Promise<void> {
    const stamp = this.stamp(kept);
    const [base, sent] = this.names();
    const [, saved] = await Promise.all([this.ports.shelf.clearBig(sent), this.ports.shelf.saveBig(base, kept)]);
    this.there = saved ? stamp : '';
  }

  keepSent(hash: string, obj: Copy): Promise<boolean> {
    return this.ports.shelf.saveBig(this.names()[1], { hash, obj });
  }

  async sent(hash: string): Promise<Copy | null> {
    const kept = await this.ports.shelf.loadBig<Kept>(this.names()[1]);
    return kept?.hash === hash ? kept.obj : null;
  }

  drop(): void {
    this.there = '';
    for (const name of this.names()) void this.ports.shelf.clearBig(name);
  }
}
