import type { LiveView } from '../../diary/types';
import type { Markup } from '../../foundation/text/markup';

/** What an animated theme provides to the app. Everything except `wake` is optional. */
export interface AnimatedTheme {
  /** Resumes the animation after a sheet that covered it has closed, or when the window is visible again. */
  wake(): void;
  /** Shows the animation in the current light or dark colours if its theme is active, and hides it otherwise. */
  apply?(): void;
  splash?(host: HTMLElement): void;
  /** Receives the progress of the splash screen, from 0 to 1. */
  splashProgress?(progress: number): void;
  splashEnd?(): void;
  /** Called before a page is drawn, also when the same page is drawn again. */
  onView?(id: string): void;
  /** Quotations about the theme's city for the splash screen: [text with " / " between its lines, author, source]. */
  LINES?: readonly (readonly [string, string, string])[];
  /** The preview image in the list of themes. */
  thumb?(): Markup;
  /**
   * The mood that the animation shows now, for example "rain". The mood follows today's change, unless the user has
   * fixed one or previews another.
   */
  mode?(): string | null;
  /** The theme's own name for each mood of the market, as a Russian phrase to translate. */
  NAMES?: Readonly<Record<string, string>>;
  /**
   * The mood that the animation shows: "gold", "sun", "clouds", "rain" or "storm". Null while the theme isn't active or
   * doesn't show a mood.
   */
  badgeMode?(): string | null;
  /**
   * The label of the mood on the overview's main card, as a Russian phrase to translate; null if the theme shows none.
   */
  tag?(): string | null;
  /**
   * The mood that the label on the overview's main card names. It may differ from the mood of the animation, because
   * the label has to fit the change that is shown below it.
   */
  tagMode?(): string;
  TAG_COLORS?: Readonly<Record<string, string>>;
  /** One line about the assets that rose and fell today. */
  scoreHtml?(live: LiveView): Markup;
}
