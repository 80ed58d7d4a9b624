/**
 * What the shell asks of modules that stand above it. Each may be missing from a build, and then its
 * call is skipped. When a module is written, its line in `modules.ts` takes the module's own type.
 */
import type { LiveView } from '../diary/types';
import type { Markup } from '../foundation/text/markup';
import type { QuoteItem } from '../market/types';

/** Sheets of several areas: each adds its own. */
export interface Forms {
  weatherSheet?(): void;
  categoriesEditor?(): void;
  quotesEditor?(): void;
  instrumentSearch?(onPick: (item: QuoteItem) => void): void;
}

/** A living theme, as the folders below see it through `QZ`. Each has the members that its scene needs. */
export interface LivingTheme {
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
  TAG_COLORS?: Readonly<Record<string, string>>;
  /** One line about the day's risers and fallers. */
  scoreHtml?(live: LiveView): Markup;
}
