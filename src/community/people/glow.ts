/**
 * Returns the colours of the highlight around a user's name and photo as CSS variables, and whether the highlight is
 * animated. All highlights are listed in `GLOWS`.
 */
import { html, type Markup } from '../../foundation/text/markup';
import { findGlow } from '../rules/look';

/** The two colours of a profile's highlight as CSS variables for a `style` attribute. */
export function renderGlowCssVariables(key: string | null | undefined): Markup {
  const glow = findGlow(key);
  return glow ? html`--g1:${glow[1]};--g2:${glow[2]};` : html``;
}

/** Whether the highlight is one of the special ones, which are animated. */
export function isProfileGlowAnimated(glowKey: string | null | undefined): boolean {
  return Boolean(findGlow(glowKey)?.[4]);
}
