/**
 * A stay at a place on the screen. The shell destroys a page and draws it again in one go when the window changes its
 * layout or a logo arrives; to the person that is no leaving, so what was loaded, typed or begun goes on.
 */
import type { View } from '../../app/views';

export interface PageVisit<Place> {
  draw(place: Place): void;
  /** The person is really elsewhere, and may come back to a visit that lasts. */
  left?(): void;
  /** Another visit has taken its place. */
  ended?(): void;
}

/** `here` says whether the visit is on the screen. */
type Begin<Place> = (here: () => boolean) => PageVisit<Place>;

interface Stay<Place> {
  subject: unknown;
  visit: PageVisit<Place>;
}

export class VisitCache<Place = HTMLElement> {
  private shown: Stay<Place> | null = null;
  /** The one that was on the screen last comes last. */
  private stays: Stay<Place>[] = [];

  /** So many go on after a look at something else. */
  constructor(private readonly lasting = 0) {}

  /** Another subject is another visit, and so is the same one `anew`. */
  enter(place: Place, subject: unknown, begin: Begin<Place>, anew = false): void {
    const last = this.stays.at(-1);
    const known = this.stays.find((stay) => stay.subject === subject);
    if (last !== known) last?.visit.left?.();
    if (known && anew) this.end(known);
    const stay = known && !anew ? known : ({ subject } as Stay<Place>);
    if (stay !== known) stay.visit = begin(() => this.shown === stay);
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

  private end(stay: Stay<Place>): void {
    this.stays = this.stays.filter((one) => one !== stay);
    stay.visit.ended?.();
  }
}

export interface PersistentPage {
  /** Answers true when it has dealt with the host itself, and there is no visit. */
  renderIfBarred(host: HTMLElement): boolean;
  /** What the page shows. */
  subject(): unknown;
  begin(here: () => boolean): (host: HTMLElement) => void;
}

export function createPersistentView(page: PersistentPage): View {
  const visits = new VisitCache();
  return {
    render(host) {
      if (!page.renderIfBarred(host)) visits.enter(host, page.subject(), (here) => ({ draw: page.begin(here) }));
    },
    update() {},
    // It shows nothing of the diary.
    follow: () => true,
    destroy: () => visits.leave(),
  };
}
