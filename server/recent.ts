import { longAgo } from '../src/foundation/time/age';
import type { Pace } from './database/pace';
import type { Asker, Turns } from './requests/turns';

/** Without a moment while it is on its way. */
interface Held<T> {
  at?: number;
  value: Promise<T>;
  weight: number;
}

interface Worth<T> {
  /** What is worth giving again. */
  good?: (value: T) => boolean;
  /** As many as it counts for. */
  weight?: (value: T) => number;
}

function isFresh({ at }: Held<unknown>, maxAge: number): boolean {
  return at === undefined || !longAgo(at, maxAge);
}

/** Answers that may be given again for a moment. Whoever asks while one is on its way waits for the same. */
export class Recent<T> {
  private readonly held = new Map<string, Held<T>>();
  private weight = 0;

  constructor(
    private readonly keepMs: number,
    private readonly most: number,
    private readonly worth: Worth<T> = {},
  ) {}

  get(key: string, make: () => Promise<T>, maxAge = this.keepMs): Promise<T> {
    const found = this.held.get(key);
    if (found && isFresh(found, maxAge)) return found.value;
    const entry: Held<T> = { value: make(), weight: 1 };
    this.forget(key);
    this.held.set(key, entry);
    this.weight += entry.weight;
    entry.value.then(
      (value) => {
        if (this.held.get(key) !== entry) return;
        entry.at = Date.now();
        const { good = () => true, weight = () => 1 } = this.worth;
        this.weight -= entry.weight;
        entry.weight = weight(value);
        this.weight += entry.weight;
        if (good(value)) this.trim();
        else this.forget(key);
      },
      () => this.held.get(key) === entry && this.forget(key),
    );
    this.trim();
    return entry.value;
  }

  /**
   * What costs much is made in its asker's turn, unless it is known already. Only there it joins another's, whose line
   * may be long.
   */
  async inTurn(
    turns: Turns,
    asker: Asker,
    key: string,
    make: (pause: Pace) => Promise<T>,
    maxAge = this.keepMs,
  ): Promise<T> {
    const found = this.held.get(key);
    if (found?.at !== undefined && isFresh(found, maxAge)) return found.value;
    return turns.take(asker, (pause) => this.get(key, () => make(pause), maxAge));
  }

  private forget(key: string): void {
    this.weight -= this.held.get(key)?.weight ?? 0;
    this.held.delete(key);
  }

  private trim(): void {
    for (const [key, held] of this.held) {
      if (this.weight <= this.most && isFresh(held, this.keepMs)) return;
      this.forget(key);
    }
  }
}
