import type { Markup } from '../text/markup';
import { $$ } from './elements';
import { renew } from './reconcile-html';

/**
 * Long lists whose figures move with every tick. Each piece is written by itself, so that one which changes its place
 * costs no other: once when it comes, and then only while it is in sight. The others catch up as they come into it.
 */
export class VisibleItemsRenderer {
  private readonly latest = new Map<string, () => Markup>();
  /** Whether each piece on the page is in sight. */
  private readonly pieces = new Map<HTMLElement, boolean>();
  private readonly observer = new IntersectionObserver((entries) => {
    for (const { target, isIntersecting } of entries) {
      const piece = target as HTMLElement;
      if (!this.pieces.has(piece)) continue;
      this.pieces.set(piece, isIntersecting);
      if (isIntersecting) this.fill(piece);
    }
  });

  /** `mark`: the "data-" attribute by whose value a piece is known. */
  constructor(private readonly mark: string) {}

  /** For markup that is renewed before `draw`: the pieces stay empty until then. */
  readonly later = (key: string, write: () => Markup): null => {
    this.latest.set(key, write);
    return null;
  };

  draw(root: Element): void {
    for (const piece of this.pieces.keys()) {
      if (piece.isConnected) continue;
      this.pieces.delete(piece);
      this.observer.unobserve(piece);
    }
    for (const piece of $$(`[data-${this.mark}]`, root)) {
      const known = this.pieces.get(piece);
      if (known === undefined) {
        this.pieces.set(piece, false);
        this.observer.observe(piece);
      }
      if (known !== false || !piece.hasChildNodes()) this.fill(piece);
    }
  }

  destroy(): void {
    this.observer.disconnect();
  }

  private fill(piece: HTMLElement): void {
    const write = this.latest.get(piece.dataset[this.mark] ?? '');
    if (write) renew(piece, write());
  }
}
