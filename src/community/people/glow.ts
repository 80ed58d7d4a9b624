import { html, type Markup } from '../../foundation/text/markup';
import { glowOf } from '../rules/look';

/** A highlight's two colours, for a `style`. */
export function glowVars(key: string | null | undefined): Markup {
  const glow = glowOf(key);
  return glow ? html`--g1:${glow[1]};--g2:${glow[2]};` : html``;
}

/** A special highlight shimmers where the others only glow. */
export function isShimmering(key: string | null | undefined): boolean {
  return Boolean(glowOf(key)?.[4]);
}
