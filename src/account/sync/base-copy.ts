/**
 * The copy that both sides last agreed on, and the one on its way that may become it. Both are sealed with the account's
 * data key: they outlive a sign-out, and only the same account goes on from them.
 */
import type { Copy } from '../merge/copy';
import type { Ports } from './ports';

export const BASE_COPIES = ['qz-cloud-base-', 'qz-cloud-sent-'] as const;

interface Kept {
  rev: number;
  hash: string;
  data: string;
  /** In place of `data`: older versions kept it in the clear. It serves until the next pass that finds nothing to do. */
  obj?: Copy;
}

export class BaseCopy {
  /** The revision and fingerprint known to be on the shelf: a pass every few seconds must not read megabytes. */
  private there = '';

  constructor(private readonly ports: Ports) {}

  private names(): [base: string, sent: string] {
    const user = this.ports.account.userId();
    return [BASE_COPIES[0] + user, BASE_COPIES[1] + user];
  }

  private stamp({ rev, hash }: { rev?: number; hash?: string | null }): string {
    return `${this.ports.account.identity()} ${rev} ${hash}`;
  }

  private async opened(kept: Kept | null): Promise<Copy | null> {
    if (!kept?.data) return kept?.obj ?? null;
    return (await this.ports.server.open(kept.data).catch(() => null)) as Copy | null;
  }

  /** Of any revision when none is named. */
  async read(rev?: number): Promise<Copy | null> {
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

  async agreed(): Promise<Copy | null> {
    return this.opened(await this.found());
  }

  async exists(): Promise<boolean> {
    return this.there === this.stamp(this.ports.account.state()) || Boolean((await this.found())?.data);
  }

  /** A failure costs no data: without a base, two changed sides are a conflict. */
  async keep({ rev, hash, data }: Kept): Promise<void> {
    const stamp = this.stamp({ rev, hash });
    const [base, sent] = this.names();
    const [, saved] = await Promise.all([
      this.ports.shelf.clearBig(sent),
      this.ports.shelf.saveBig(base, { rev, hash, data }),
    ]);
    this.there = saved ? stamp : '';
  }

  keepSent(hash: string, data: string): Promise<boolean> {
    return this.ports.shelf.saveBig(this.names()[1], { hash, data });
  }

  async sent(hash: string): Promise<{ obj: Copy; data: string } | null> {
    const kept = await this.ports.shelf.loadBig<Kept>(this.names()[1]);
    const obj = kept?.hash === hash ? await this.opened(kept) : null;
    return obj && kept && { obj, data: kept.data };
  }

  drop(): void {
    this.there = '';
    for (const name of this.names()) void this.ports.shelf.clearBig(name);
  }
}
