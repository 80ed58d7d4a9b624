import type { Markup } from '../foundation/markup';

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
  thumb?(season?: 'spring' | 'summer'): Markup;
  /** The newspaper's strip under the header. */
  stripHtml?(): Markup;
}
