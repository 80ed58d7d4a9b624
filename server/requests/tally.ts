import { SECOND } from '../../src/foundation/time/durations';
import { Refusal } from './refusal';

/** Counts what may happen only so often: wrong passwords of an account, letters to an address. A restart forgets it. */
export class Tally {
  /** The key that was counted last stands last. */
  private readonly moments = new Map<string, number[]>();

  constructor(
    private readonly most: number,
    private readonly spanMs: number,
    private readonly refusal = { status: 429, code: 'too_soon' },
  ) {}

  /** Refuses once the key has had its share, and tells how long to wait. */
  check(key: string): void {
    const counted = this.recent(key);
    if (counted.length < this.most) return;
    const retryAfter = Math.ceil(((counted[0] ?? 0) + this.spanMs - Date.now()) / SECOND);
    throw new Refusal(this.refusal.status, this.refusal.code, 'Not so often', { retryAfter });
  }

  add(key: string): void {
    if (this.most === Infinity) return;
    const counted = [...this.recent(key), Date.now()];
    this.moments.delete(key);
    this.moments.set(key, counted);
    for (const oldest of this.moments.keys()) {
      if (this.recent(oldest).length > 0) return;
      this.moments.delete(oldest);
    }
  }

  take(key: string): void {
    this.check(key);
    this.add(key);
  }

  forget(key: string): void {
    this.moments.delete(key);
  }

  private recent(key: string): number[] {
    const now = Date.now();
    return (this.moments.get(key) ?? []).filter((at) => at <= now && now - at < this.spanMs);
  }
}
