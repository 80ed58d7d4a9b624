import type { LiveView } from '../../diary/types';
import type { Markup } from '../../foundation/text/markup';

/** The functions of an animated theme that the app calls. Each theme has those that it needs. */
export interface AnimatedTheme {
  /** Lets the theme draw again, after the sheet above it has closed or the window is visible again. */
  wake(): void;
  /** Shows the animation if its theme is active, in light or dark colours; hides it otherwise. */
  apply?(): void;
  splash?(host: HTMLElement): void;
  /** How much of the splash has passed, from 0 to 1. */
  splashProgress?(progress: number): void;
  splashEnd?(): void;
  /** Is called when another page is shown. */
  onView?(id: string): void;
  /** Quotations about the place: [text with " / " between its lines, author, source]. */
  LINES?: readonly (readonly [string, string, string])[];
  /** The preview image in the list of themes. */
  thumb?(): Markup;
  /** The current state of the animation, and the phrase that names each state. */
  mode?(): string | null;
  NAMES?: Readonly<Record<string, string>>;
  /** The market's mood ("gold", "sun", "clouds", "rain" or "storm"), and its label on the overview's main card. */
  badgeMode?(): string | null;
  tag?(): string | null;
  /** The mood that the label describes. */
  tagMode?(): string;
  TAG_COLORS?: Readonly<Record<string, string>>;
  /** One line about the assets that rose and fell today. */
  scoreHtml?(live: LiveView): Markup;
}
