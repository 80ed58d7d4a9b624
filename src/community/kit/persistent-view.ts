/**
 * Keeps the state of a page, such as loaded data and typed text, while the page is destroyed and drawn again. That
 * happens when the window's layout changes or a logo has loaded, without the user leaving the page.
 */
import type { View } from '../../app/views';

/** What a page holds while it is shown, such as loaded posts. */
export interface PageVisit<Place> {
  draw(place: Place): void;
  /** Called when the user has left the page. The instance may be shown again if it is cached. */
  left?(): void;
  /** Called when the instance is removed from the cache. */
  ended?(): void;
}

/** `isOnScreen` tells whether the instance is shown at the moment. */
type Begin<Place> = (isOnScreen: () => boolean) => PageVisit<Place>;

interface Stay<Place> {
  subject: unknown;
  visit: PageVisit<Place>;
}

export class VisitCache<Place = HTMLElement> {
  private shown: Stay<Place> | null = null;
  /** The instance that was shown last is at the end. */
  private stays: Stay<Place>[] = [];

  /** `maxCached`: how many instances are kept after the user has left the page. */
  constructor(private readonly lasting = 0) {}

  /** Shows the instance for a subject. Creates a new one if there is none or `isReload` is set. */
  enter(place: Place, subject: unknown, createInstance: Begin<Place>, isReload = false): void {
    const last = this.stays.at(-1);
    const existing = this.stays.find((entry) => entry.subject === subject);
    if (last !== existing) last?.visit.left?.();
    if (existing && isReload) this.end(existing);
    const stay = existing && !isReload ? existing : ({ subject } as Stay<Place>);
    if (stay !== existing) stay.visit = createInstance(() => this.shown === stay);
    this.stays = [...this.stays.filter((one) => one !== stay), stay];
    for (const old of this.stays.slice(0, -Math.max(1, this.lasting))) this.end(old);
    this.shown = stay;
    stay.visit.draw(place);
  }

  leave(): void {
    const left = this.shown;
    this.shown = null;
    queueMicrotask(() => {
      if (this.shown || !left || this.stays.at(-1) !== left) return;
      left.visit.left?.();
      if (this.lasting === 0) this.stays = [];
    });
  }

  private end(entry: Stay<Place>): void {
    this.stays = this.stays.filter((one) => one !== entry);
    entry.visit.ended?.();
  }
}

export interface PersistentPage {
  /** Returns true if the page isn't available to the user, and has drawn an explanation or gone to another page. */
  renderIfBarred(host: HTMLElement): boolean;
  /** What the page shows. Each subject has an instance of its own. */
  subject(): unknown;
  begin(isOnScreen: () => boolean): (host: HTMLElement) => void;
}

export function createPersistentView(page: PersistentPage): View {
  const instanceCache = new VisitCache();
  return {
    render(host) {
      if (!page.renderIfBarred(host))
        instanceCache.enter(host, page.subject(), (isOnScreen) => ({ draw: page.begin(isOnScreen) }));
    },
    update() {},
    // The page shows nothing of the diary, so it needs no redraw when the diary changes.
    follow: () => true,
    destroy: () => instanceCache.leave(),
  };
}
