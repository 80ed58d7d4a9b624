/** Postpones the update of an element that is scrolled out of view until it is visible again. */
export class VisibleElementUpdater {
  private observedElement: Element | null = null;
  private isVisible = true;
  private isUpdatePending = false;
  private readonly observer = new IntersectionObserver((entries) => {
    this.isVisible = entries.at(-1)?.isIntersecting ?? true;
    if (this.isVisible && this.isUpdatePending) this.update();
  });

  /** `find` returns the element that has to be visible. Without an element, nothing is postponed. */
  constructor(
    private readonly find: () => Element | null,
    private readonly write: () => void,
  ) {}

  update(): void {
    this.isUpdatePending = !this.isVisible && this.observedElement?.isConnected === true;
    if (this.isUpdatePending) return;
    this.write();
    const part = this.find();
    if (part === this.observedElement) return;
    this.observer.disconnect();
    this.observedElement = part;
    this.isVisible = true;
    if (part) this.observer.observe(part);
  }

  destroy(): void {
    this.observer.disconnect();
  }
}
