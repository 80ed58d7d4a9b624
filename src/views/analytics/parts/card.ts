/** The interface between the analytics screen and its cards. */
import type { DatePeriod } from '../../../app/kit/periods';
import type { DayView, LiveView } from '../../../diary/types';

/** The diary's data at one moment. Cards that are built together use the same data. */
export interface AnalyticsData {
  /** The code of the app's display currency. A card can have its own currency instead (see `getCardCurrency`). */
  currency: string;
  live: LiveView | null;
  /** The portfolio's figures by day: for the past days that have figures, and for today if there are live prices. */
  dayViews: readonly DayView[];
}

export interface CardPeriod extends DatePeriod {
  code: string;
}

export interface CardContext extends AnalyticsData {
  id: string;
  /** The element for the card's content. It is empty and new at every build. */
  body: HTMLElement;
  period: CardPeriod;
  /** Aborted when the card is built again or leaves the screen. Listeners, timers and charts end with it. */
  signal: AbortSignal;
  /** Builds the card again. It does nothing after the screen was closed. */
  rebuild(): void;
}

/** What the screen can do with a card after it was built. */
export interface CardController {
  redraw?(): void;
  /** Updates the card with new live prices. Not called when all cards are built again instead. */
  live?(view: LiveView): void;
  /** Called with new data at most every 30 seconds while live prices arrive. */
  refresh?(data: AnalyticsData): void;
  fullscreen?(): void;
}

/** The help text of a card as Russian phrases, which are translated when the help is shown. */
export type HelpParagraphs = readonly (readonly [lead: string, text: string])[];

export interface AnalyticsCard<Ready = unknown> {
  id: string;
  /** The title as a Russian phrase, which is translated when it is shown. */
  title(): string;
  /** Whether the card takes the whole width where the screen shows cards in two columns. */
  isWide?: true;
  fullscreen?: true;
  help?: HelpParagraphs;
  /** Returns false while the diary has no data for this card. The card is then left out. */
  hasContent?(): boolean;
  openFilter?(data: AnalyticsData, rebuild: () => void): void;
  /**
   * Prepares the card's data in steps, because this may take long. The screen may pause after each step, and passes the
   * returned data to `build`.
   */
  prepare?(data: AnalyticsData): Iterator<unknown, Ready>;
  build(cardContext: CardContext, prepared: Ready): CardController;
}
