/** What the screen knows of a card, and what a card is given. */
import type { Period } from '../../../app/kit/periods';
import type { DayView, LiveView } from '../../../diary/types';

/** The diary at one moment: all cards of one build see the same. */
export interface Context {
  /** The display currency. */
  cur: string;
  live: LiveView | null;
  /** Every day view, and today's. */
  all: readonly DayView[];
}

export interface CardPeriod extends Period {
  code: string;
}

export interface Place extends Context {
  id: string;
  /** Empty, and new for every build. */
  body: HTMLElement;
  period: CardPeriod;
  /** Aborted when the card is built anew or leaves the screen: whatever it holds is freed then. */
  signal: AbortSignal;
  /** Does nothing once the screen is gone. */
  rebuild(): void;
}

export interface Built {
  redraw?(): void;
  /** On every tick. */
  live?(view: LiveView): void;
  /** Now and then, for figures that follow the prices. */
  refresh?(context: Context): void;
  fullscreen?(): void;
}

/** Phrases before translation. */
export type Help = readonly (readonly [lead: string, text: string])[];

export interface Card<Ready = unknown> {
  id: string;
  /** Before translation. */
  title(): string;
  /** Takes both columns. */
  wide?: true;
  fullscreen?: true;
  help?: Help;
  /** False while the diary holds nothing that it could tell of. */
  applies?(): boolean;
  filter?(context: Context, rebuild: () => void): void;
  /** Work too long for one go: the screen may pause at every step, and hands the result to `build`. */
  prepare?(context: Context): Iterator<unknown, Ready>;
  build(place: Place, ready: Ready): Built;
}
