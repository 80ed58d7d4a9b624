/**
 * A stay at a place on the screen. The shell destroys a page and draws it again in one go when the window changes its
 * layout or a logo arrives; to the person that is no leaving, so what was loaded, typed or begun goes on.
 */
import type { View } from '../../app/views';

export interface Visit<Place> {
  draw(place: Place): void;
  /** The person is really elsewhere, and may come back to a visit that lasts. */
  left?(): void;
  /** Another visit has taken its place. */
  ended?(): void;
}

/** `here` says whether the visit is on the screen. */
type Begin<Place> = (here: () => boolean) => Visit<Place>;

interface Stay<Place> {
  subject: unknown;
  visit: Visit<Place>;
}

export class Visits<Place = HTMLElement> {
  private shown: Stay<Place> | null = null;
  private last: Stay<Place> | null = null;

  /** One that lasts goes on after a look at something else. */
  constructor(private readonly lasting = false) {}

  /** Another subject is another visit, and so is the same one `anew`. */
  enter(place: Place, subject: unknown, begin: Begin<Place>, anew = false): void {
    const { last } = this;
    if (last && !anew && last.subject === subject) this.shown = last;
    else {
      last?.visit.ended?.();
      const stay = { subject } as Stay<Place>;
      stay.visit = begin(() => this.shown === stay);
      this.shown = this.last = stay;
    }
    this.shown.visit.draw(place);
  }

  leave(): void {
    const left = this.shown;
    this.shown = null;
    queueMicrotask(() => {
      if (this.shown || !left || this.last !== left) return;
      left.visit.left?.();
      if (!this.lasting) this.last = null;
    });
  }
}

export interface Page {
  /** Answers true when it has dealt with the host itself, and there is no visit. */
  barred(host: HTMLElement): boolean;
  /** What the page shows. */
  subject(): unknown;
  begin(here: () => boolean): (host: HTMLElement) => void;
}

export function visited(page: Page): View {
  const visits = new Visits();
  return {
    render(host) {
      if (!page.barred(host)) visits.enter(host, page.subject(), (here) => ({ draw: page.begin(here) }));
    },
    update() {},
    destroy: () => visits.leave(),
  };
}
