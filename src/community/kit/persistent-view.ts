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
   * Called when the user has left the page, or when the page shows something else, such as another section of the feed.
   * The instance may be shown again if it is cached.
   */
  onLeave?(): void;
  /**
   * Called when the instance is removed because a newer one was created: after a reload, or because the cache was full.
   * Not called when the user leaves a page that caches no instances.
   */
  onEnd?(): void;
}

/** `isOnScreen` tells whether the instance is shown at the moment. */
type CreateInstance<Place> = (isOnScreen: () => boolean) => PageInstance<Place>;

interface CacheEntry<Place> {
  subject: unknown;
  instance: PageInstance<Place>;
}

export class PageStateCache<Place = HTMLElement> {
  private current: CacheEntry<Place> | null = null;
  /** The cached instances. The one that was shown most recently is at the end. */
  private entries: CacheEntry<Place>[] = [];

  /** `maxCached`: how many instances are kept after the user has left the page. */
  constructor(private readonly maxCached = 0) {}

  /**
   * Draws the page with the state that is stored for `subject`, for example for one article. Creates a new state if
   * there is none or `isReload` is set.
   */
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
  /**
   * Returns true if the page can't be shown. This function has then drawn an explanation into `host` or opened another
   * page.
   */
  renderIfUnavailable(host: HTMLElement): boolean;
  /**
   * Identifies what the page shows, for example by the id of an article. When the returned value changes, the page
   * starts with a new state.
   */
  getSubject(): unknown;
  createRenderer(isOnScreen: () => boolean): (host: HTMLElement) => void;
}

export function createViewPreservedOnRedraw(page: PagePreservedOnRedraw): View {
  const instanceCache = new PageStateCache();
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
