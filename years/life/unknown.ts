/** What the app may say that it doesn't know yet: a day later, with every source answering, it has to. */
const DAY = 86_400_000;

export class Unknown {
  private readonly since = new Map<string, number>();
  /** The moment of the visit. */
  now = 0;
  /** Every source has answered since the visit began. */
  answered = true;
  /** The portfolio that is looked at. */
  of = '';

  mayBe(what: string): boolean {
    const key = `${what} ${this.of}`;
    const first = this.since.get(key) ?? this.now;
    this.since.set(key, first);
    return !this.answered || this.now - first < DAY;
  }
}
