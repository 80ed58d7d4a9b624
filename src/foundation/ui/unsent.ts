/** What somebody has written and not sent waits for him until the app is closed. */
export class Unsent<Written> {
  private readonly left = new Map<string, Written>();

  /** `place`: who writes, and where. */
  in(place: string): Written | undefined {
    return this.left.get(place);
  }

  /** Null: nothing was written, or it has been sent. */
  leave(place: string, written: Written | null): void {
    if (written === null) this.left.delete(place);
    else this.left.set(place, written);
  }
}
