/**
 * Faults that are known and have an issue of their own: a life has nothing of what they are about until that issue is
 * done, and doesn't end at them.
 */
const WAITING: ReadonlySet<number> = new Set([57, 58]);

/** What the app is held to. */
export class Measure {
  constructor(
    /** Issues that wait and yet count. */
    private readonly asked: readonly number[] = [],
    /** Figures that aren't looked at, by a part of their names. */
    private readonly passed: readonly string[] = [],
  ) {}

  holds(issue: number): boolean {
    return this.asked.includes(issue) || !WAITING.has(issue);
  }

  counts(figure: string): boolean {
    return !this.passed.some((part) => figure.includes(part));
  }
}
