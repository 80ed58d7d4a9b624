/** Postpones the update of an element that is scrolled out of view until it is visible again. */
export class UpdateWhenVisible {
  private watched: Element | null = null;
  private seen = true;
  private owed = false;
  private readonly observer = new IntersectionObserver((entries) => {
    this.seen = entries.at(-1)?.isIntersecting ?? true;
    if (this.seen && this.owed) this.renew();
  });

  /** `find` returns the element that has to be visible. Without an element, nothing is postponed. */
  constructor(
    private readonly find: () => Element | null,
    private readonly write: () => void,
  ) {}

  renew(): void {
    this.owed = !this.seen && this.watched?.isConnected === true;
    if (this.owed) return;
    this.write();
    const part = this.find();
    if (part === this.watched) return;
    this.observer.disconnect();
    this.watched = part;
    this.seen = true;
    if (part) this.observer.observe(part);
  }

  destroy(): void {
    this.observer.disconnect();
  }
}
