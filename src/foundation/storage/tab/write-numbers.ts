/** Each write of the files has a number. By them a tab knows whether another one has written what it hasn't heard of. */
export class WriteNumbers {
  /** Of the last write that this tab knows of, or has begun itself. */
  latest = 0;
  /** Of the last one that the disk has, as far as this tab knows. */
  lastDone = 0;
  /** Of the last one when the disk was read. */
  private lastRead = 0;
  private readonly known = new Set([0]);

  /** The disk has it. */
  heard(number: number): void {
    this.begun(number);
    this.lastDone = Math.max(this.lastDone, number);
  }

  private begun(number: number): void {
    this.known.add(number);
    this.latest = Math.max(this.latest, number);
  }

  /** The disk was read as this write left it. */
  read(number: number): void {
    this.lastRead = number;
    this.heard(number);
  }

  /** None that this tab hasn't heard of lies between, and it isn't told too late. */
  isNext(number: number): boolean {
    return Math.floor(number) === Math.floor(this.latest) + 1;
  }

  /** The disk was read later than that. */
  isOld(number: number): boolean {
    return number <= this.lastRead;
  }

  /** Another write stood there already when the disk was read. */
  isBeforeRead(number: number): boolean {
    return number < this.lastRead;
  }

  isKnown(number: number): boolean {
    return this.known.has(number);
  }

  /** Whether a write is known now, however late that is asked. */
  snapshotKnownNumbers(): (number: number) => boolean {
    const known = new Set(this.known);
    return (number) => known.has(number);
  }

  /** Its own, also when two tabs write at the same moment: then a part of it is chance. */
  next(remembered: number, alone: boolean): number {
    const number = Math.floor(Math.max(this.latest, remembered)) + 1 + (alone ? 0 : Math.random());
    this.begun(number);
    return number;
  }
}
