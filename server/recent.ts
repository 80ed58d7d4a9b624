import { longAgo } from '../src/foundation/time/age';

/** Without a moment while it is on its way. */
interface Held<T> {
  at?: number;
  value: Promise<T>;
}

function isFresh({ at }: Held<unknown>, maxAge: number): boolean {
  return at === undefined || !longAgo(at, maxAge);
}

/** Answers that may be given again for a moment. Whoever asks while one is on its way waits for the same. */
export class Recent<T> {
  private readonly held = new Map<string, Held<T>>();

  constructor(
    private readonly keepMs: number,
    private readonly most: number,
    /** What is worth giving again. */
    private readonly good: (value: T) => boolean = () => true,
  ) {}

  get(key: string, make: () => Promise<T>, maxAge = this.keepMs): Promise<T> {
    const found = this.held.get(key);
    if (found && isFresh(found, maxAge)) return found.value;
    const entry: Held<T> = { value: make() };
    this.held.delete(key);
    this.held.set(key, entry);
    entry.value.then(
      (value) => {
        entry.at = Date.now();
        if (!this.good(value)) this.forget(key, entry);
      },
      () => this.forget(key, entry),
    );
    this.trim();
    return entry.value;
  }

  private forget(key: string, entry: unknown): void {
    if (this.held.get(key) === entry) this.held.delete(key);
  }

  private trim(): void {
    for (const [key, held] of this.held) {
      if (this.held.size <= this.most && isFresh(held, this.keepMs)) return;
      this.held.delete(key);
    }
  }
}
