/** The pages by id. Each page registers itself here when its code is loaded. */
import type { LiveView } from '../diary/types';
import { QZ } from '../foundation/qz';
import type { PageId } from './pages/pages';

export interface View {
  /** Draws the whole page into the empty `host` and adds its event handlers. */
  render(host: HTMLElement): void;
  /** Updates the figures in place, for example when today's figures have been calculated. */
  update(live: LiveView): void;
  /**
   * Updates the page in place after a change of the diary. If the method is missing or returns false, the page is drawn
   * again.
   */
  follow?(live: LiveView): boolean;
  /** Redraws canvases, which the style sheet can't reach, after the device has switched between light and dark mode. */
  redraw?(): void;
  /**
   * Whether the page needn't be drawn again when a new logo has been found, because it updates its logos itself or
   * shows none.
   */
  findsLogos?: boolean;
  /** Is called once, for the page that is shown when the splash has ended. */
  shown?(): void;
  /**
   * Removes charts, timers and listeners. Is called before anything else is drawn, also before the same page is drawn
   * again.
   */
  destroy(): void;
}

/** Any id can be looked up, but only the ids of known pages can be registered. */
type Views = Partial<Record<PageId, View>> & Readonly<Record<string, View | undefined>>;

export const views = Object.create(null) as Views;
QZ.views = views;
