/** The screens: each one's script registers it here under its id when it is loaded. */
import type { LiveView } from '../diary/types';
import { QZ } from '../foundation/qz';
import type { PageId } from './pages/pages';

export interface View {
  /** Draws the whole page into the emptied host and puts the page's handlers on it. */
  render(host: HTMLElement): void;
  /** Brings the figures up to date in place; called on every tick while the page shows. */
  update(live: LiveView): void;
  /** Follows a change of the diary in place. A page that can't, or answers false, is drawn anew. */
  follow?(live: LiveView): boolean;
  /** Paints anew what the style sheet doesn't reach (canvases), after a switch between light and dark. */
  redraw?(): void;
  /** It meets new coins all the time and shows their logos as it goes on: none that is found draws it anew. */
  findsLogos?: boolean;
  /** Once, on the page shown when the splash has ended. */
  shown?(): void;
  /** Frees charts, timers and listeners; called before anything else is drawn, the same page included. */
  destroy(): void;
}

/** Any name may be looked up, but only a page that has its title and its place can be registered. */
type Views = Partial<Record<PageId, View>> & Readonly<Record<string, View | undefined>>;

export const views = Object.create(null) as Views;
QZ.views = views;
