/**
 * Every write to the diary's files gets a sequence number. If a tab finds a number that it doesn't know, another tab
 * has written since.
 */
export class WriteNumberTracker {
  /** The sequence number of the latest known write to the diary's files, including writes that aren't finished yet. */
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

  /** Called when this tab has read the disk. `number` is the number of the latest write on the disk. */
  recordDiskRead(number: number): void {
    this.latestWhenRead = number;
    this.recordWritten(number);
  }

  /** Whether this write directly follows the latest known one. */
  isNext(number: number): boolean {
    return Math.floor(number) === Math.floor(this.latest) + 1;
  }

  /** Whether this write was already on the disk when this tab last read the disk. */
  wasOnDiskWhenRead(number: number): boolean {
    return number <= this.latestWhenRead;
  }

  /** Whether a later write than this one was already on the disk when this tab last read the disk. */
  isBeforeRead(number: number): boolean {
    return number < this.latestWhenRead;
  }

  isKnown(number: number): boolean {
    return this.knownNumbers.has(number);
  }

  /** Returns a function that tells whether this tab already knew a write when `snapshotKnownNumbers` was called. */
  snapshotKnownNumbers(): (number: number) => boolean {
    const known = new Set(this.knownNumbers);
    return (number) => known.has(number);
  }

  /**
   * Creates the number of the next write. If two tabs may write at the same time, a random fraction makes the number
   * unique.
   */
  createNumber(lastStored: number, hasLocks: boolean): number {
    const number = Math.floor(Math.max(this.latest, lastStored)) + 1 + (hasLocks ? 0 : Math.random());
    this.recordStarted(number);
    return number;
  }
}
