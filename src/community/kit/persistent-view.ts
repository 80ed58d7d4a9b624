/**
 * Keeps the state of a page, such as loaded data and typed text, while the page is destroyed and drawn again. That
 * happens, for example, when the window's layout changes or a logo has loaded, without the user leaving the page.
 */
import type { View } from '../../app/views';

/**
 * The state of a page, such as its loaded posts, and the function that draws it. It is kept when the page is drawn
 * again.
 */
export interface PageInstance<Place> {
  draw(place: Place): void;
  /**
   * Called when the user has left the page, or when the page shows another subject. The instance may be shown again if
   * it is cached.
   */
  onLeave?(): void;
  /**
   * Called when a newer instance replaces this one, for example after a reload. Not called when the user leaves a page
   * that caches no instances.
   */
  onEnd?(): void;
}

/** `isOnScreen` tells whether the instance is shown at the moment. */
type CreateInstance<Place> = (isOnScreen: () => boolean) => PageInstance<Place>;

interface CacheEntry<Place> {
  subject: unknown;
  instance: PageInstance<Place>;
}

export class PageInstancesBySubject<Place = HTMLElement> {
  private current: CacheEntry<Place> | null = null;
  /** The instance that was shown last is at the end. */
  private entries: CacheEntry<Place>[] = [];

  /** `maxCached`: how many instances are kept after the user has left the page. */
  constructor(private readonly maxCached = 0) {}

  /** Shows the instance for a subject. Creates a new one if there is none or `isReload` is set. */
  enter(place: Place, subject: unknown, createInstance: CreateInstance<Place>, isReload = false): void {
    const last = this.entries.at(-1);
    const existing = this.entries.find((entry) => entry.subject === subject);
    if (last !== existing) last?.instance.onLeave?.();
    if (existing && isReload) this.end(existing);
    const stay = existing && !isReload ? existing : ({ subject } as CacheEntry<Place>);
    if (stay !== existing) stay.instance = createInstance(() => this.current === stay);
    this.entries = [...this.entries.filter((one) => one !== stay), stay];
    for (const old of this.entries.slice(0, -Math.max(1, this.maxCached))) this.end(old);
    this.current = stay;
    stay.instance.draw(place);
  }

  leave(): void {
    const left = this.current;
    this.current = null;
    queueMicrotask(() => {
      if (this.current || !left || this.entries.at(-1) !== left) return;
      left.instance.onLeave?.();
      if (this.maxCached === 0) this.entries = [];
    });
  }

  private end(entry: CacheEntry<Place>): void {
    this.entries = this.entries.filter((one) => one !== entry);
    entry.instance.onEnd?.();
  }
}

export interface PagePreservedOnRedraw {
  /** Returns true if the page isn't available to the user, and has drawn an explanation or gone to another page. */
  renderIfUnavailable(host: HTMLElement): boolean;
  /** Identifies what the page shows, for example the id of an article. Each subject has an instance of its own. */
  getSubject(): unknown;
  createRenderer(isOnScreen: () => boolean): (host: HTMLElement) => void;
}

export function createViewPreservedOnRedraw(page: PagePreservedOnRedraw): View {
  const instanceCache = new PageInstancesBySubject();
  return {
    render(host) {
      if (!page.renderIfUnavailable(host))
        instanceCache.enter(host, page.getSubject(), (isOnScreen) => ({ draw: page.createRenderer(isOnScreen) }));
    },
    update() {},
    // The page shows nothing of the diary, so it needs no redraw when the diary changes.
    follow: () => true,
    destroy: () => instanceCache.leave(),
  };
}
