import type { LiveView } from '../../diary/types';
import type { Markup } from '../../foundation/text/markup';

/** What the shell asks of the living theme on screen. Each has the members that its scene needs. */
export interface AnimatedTheme {
  /** The theme may draw again: the sheet that dimmed it has closed, or the window shows again. */
  wake(): void;
  /** Shows the scene when its skin is on screen, in the colours of the look now, and hides it otherwise. */
  apply?(): void;
  splash?(host: HTMLElement): void;
  /** How much of the splash has passed, from 0 to 1. */
  splashProgress?(share: number): void;
  splashEnd?(): void;
  /** The page shown has changed. */
  onView?(id: string): void;
  /** Lines about the place: [line with " / " between its verses, author, source]. */
  LINES?: readonly (readonly [string, string, string])[];
  /** The picture of the gallery. */
  thumb?(): Markup;
  /** The scene's state now, and the phrase that names each. */
  mode?(): string | null;
  NAMES?: Readonly<Record<string, string>>;
  /** The market's mood ("gold", "sun", "clouds", "rain", "storm"), and what stands on the overview's main card in it. */
  badgeMode?(): string | null;
  tag?(): string | null;
  /** The mood whose tag that is. */
  tagMode?(): string;
  TAG_COLORS?: Readonly<Record<string, string>>;
  /** One line about the day's risers and fallers. */
  scoreHtml?(live: LiveView): Markup;
}
