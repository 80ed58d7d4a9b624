/** What the screen knows of a card, and what a card is given. */
import type { DatePeriod } from '../../../app/kit/periods';
import type { DayView, LiveView } from '../../../diary/types';

/** The diary at one moment: all cards of one build see the same. */
export interface AnalyticsData {
  /** The display currency. */
  cur: string;
  live: LiveView | null;
  /** Every day view, and today's. */
  all: readonly DayView[];
}

export interface CardPeriod extends DatePeriod {
  code: string;
}

export interface CardContext extends AnalyticsData {
  id: string;
  /** Empty, and new for every build. */
  body: HTMLElement;
  period: CardPeriod;
  /** Aborted when the card is built anew or leaves the screen: whatever it holds is freed then. */
  signal: AbortSignal;
  /** Does nothing once the screen is gone. */
  rebuild(): void;
}

export interface CardController {
  redraw?(): void;
  /** On every tick. */
  live?(view: LiveView): void;
  /** Now and then, for figures that follow the prices. */
  refresh?(context: AnalyticsData): void;
  fullscreen?(): void;
}

/** Phrases before translation. */
export type HelpParagraphs = readonly (readonly [lead: string, text: string])[];

export interface AnalyticsCard<Ready = unknown> {
  id: string;
  /** Before translation. */
  title(): string;
  /** Takes both columns. */
  wide?: true;
  fullscreen?: true;
  help?: HelpParagraphs;
  /** False while the diary holds nothing that it could tell of. */
  hasContent?(): boolean;
  filter?(context: AnalyticsData, rebuild: () => void): void;
  /** Work too long for one go: the screen may pause at every step, and hands the result to `build`. */
  prepare?(context: AnalyticsData): Iterator<unknown, Ready>;
  build(place: CardContext, ready: Ready): CardController;
}
