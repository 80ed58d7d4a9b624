/**
 * A stay on a page. The shell destroys a page and draws it again in one go when the window changes its layout or a logo
 * arrives; to the person that is no leaving, so what was loaded, typed or begun goes on.
 */
import type { View } from '../../app/views';

export interface Page {
  /** Answers true when it has dealt with the host itself, and there is no visit. */
  barred(host: HTMLElement): boolean;
  /** What the page shows. Another subject is another visit. */
  subject(): unknown;
  /** Begins a visit and answers how it is drawn. `here` says whether it still lasts. */
  begin(here: () => boolean): (host: HTMLElement) => void;
}

interface Visit {
  subject: unknown;
  draw(host: HTMLElement): void;
}

export function visited(page: Page): View {
  let shown: Visit | null = null;
  let justLeft: Visit | null = null;

  function begin(subject: unknown): Visit {
    const visit: Visit = { subject, draw: page.begin(() => shown === visit) };
    return visit;
  }

  return {
    render(host) {
      if (page.barred(host)) return;
      const subject = page.subject();
      shown = justLeft && justLeft.subject === subject ? justLeft : begin(subject);
      shown.draw(host);
    },
    update() {},
    destroy() {
      [justLeft, shown] = [shown, null];
      queueMicrotask(() => (justLeft = null));
    },
  };
}
