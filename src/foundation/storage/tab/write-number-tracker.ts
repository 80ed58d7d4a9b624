/**
 * Tracks the numbers of writes. The numbers show a tab whether another tab has written files that this tab doesn't
 * know.
 */
export class WriteNumberTracker {
  /** The number of the latest write that this tab knows or has started. */
  latest = 0;
  /** The number of the latest write that is on the disk, as far as this tab knows. */
  latestOnDisk = 0;
  /** The number of the latest write when this tab last read the disk. */
  private latestWhenRead = 0;
  private readonly knownNumbers = new Set([0]);

  recordWritten(number: number): void {
    this.recordStarted(number);
    this.latestOnDisk = Math.max(this.latestOnDisk, number);
  }

  private recordStarted(number: number): void {
    this.knownNumbers.add(number);
    this.latest = Math.max(this.latest, number);
  }

  /** Records the latest write on the disk at the time when it was read. */
  recordDiskRead(number: number): void {
    this.latestWhenRead = number;
    this.recordWritten(number);
  }

  /** Whether this write directly follows the latest known one. */
  isNext(number: number): boolean {
    return Math.floor(number) === Math.floor(this.latest) + 1;
  }

  /** Whether this write was already on the disk when it was last read. */
  wasOnDiskWhenRead(number: number): boolean {
    return number <= this.latestWhenRead;
  }

  /** Whether the disk had an even later write than this one when it was last read. */
  isBeforeRead(number: number): boolean {
    return number < this.latestWhenRead;
  }

  isKnown(number: number): boolean {
    return this.knownNumbers.has(number);
  }

  /** Returns a function that tells whether a write is known now, even if it is called later. */
  snapshotKnownNumbers(): (number: number) => boolean {
    const known = new Set(this.knownNumbers);
    return (number) => known.has(number);
  }

  /** Creates the next number. If two tabs may write at the same time, a random fraction makes it unique. */
  createNumber(lastStored: number, hasLocks: boolean): number {
    const number = Math.floor(Math.max(this.latest, lastStored)) + 1 + (hasLocks ? 0 : Math.random());
    this.recordStarted(number);
    return number;
  }
}
