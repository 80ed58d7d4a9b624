import { SECOND } from '../../src/foundation/time/durations';
import type { RefusalCode } from '../../src/foundation/network/failure-codes';
import { Refusal } from './refusal';

/** Counts what may happen only so often: wrong passwords of an account, letters to an address. A restart forgets it. */
export class Tally {
  /** The key that was counted last stands last. */
  private readonly moments = new Map<string, number[]>();

  constructor(
    private readonly most: number,
    private readonly spanMs: number,
    private readonly refusal: { status: number; code: RefusalCode } = { status: 429, code: 'too_soon' },
  ) {}

  /** Whether the key has had its share. */
  isFull(key: string): boolean {
    return this.recent(key).length >= this.most;
  }

  /** Refuses once the key has had its share, and tells how long to wait. */
  check(key: string): void {
    if (!this.isFull(key)) return;
    const retryAfter = Math.ceil(((this.recent(key)[0] ?? 0) + this.spanMs - Date.now()) / SECOND);
    throw new Refusal(this.refusal.status, this.refusal.code, 'Not so often', { retryAfter });
  }

  /** `weight`: as many as it counts for. */
  add(key: string, weight = 1): void {
    if (this.most === Infinity) return;
    const counted = this.recent(key).concat(Array<number>(weight).fill(Date.now()));
    this.moments.delete(key);
    this.moments.set(key, counted);
    for (const oldest of this.moments.keys()) {
      if (this.recent(oldest).length > 0) return;
      this.moments.delete(oldest);
    }
  }

  take(key: string, weight?: number): void {
    this.check(key);
    this.add(key, weight);
  }

  forget(key: string): void {
    this.moments.delete(key);
  }

  private recent(key: string): number[] {
    const now = Date.now();
    return (this.moments.get(key) ?? []).filter((at) => at <= now && now - at < this.spanMs);
  }
}
