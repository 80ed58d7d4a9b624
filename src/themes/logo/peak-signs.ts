/** Draws the small sign of each theme, such as a leaf or a ball, at the highest point of the logo's price line. */
import { MAPLE_LEAF_PATH } from '../../app/appearance/maple-leaf-path';
import { html, type Markup } from '../../foundation/text/markup';
import type { LogoColours } from './logo-colours';

function round(count: number, draw: (angle: number) => Markup): Markup[] {
  return Array.from({ length: count }, (_, i) => draw((i * 360) / count));
}

function flake(theme: LogoColours, metal: string): Markup {
  const arms = round(6, (angle) => html`<path transform="rotate(${angle})" d="M0 0V-6.2M-1.7-5.6 0-4.1 1.7-5.6"/>`);
  return html`<g transform="translate(57 38)"><g fill="none" stroke="${metal}" stroke-width="1.15" stroke-linecap="round">${arms}</g><circle r="1.4" fill="${theme.d2}"/></g>`;
}

function blossom(metal: string): Markup {
  const petals = round(
    5,
    (angle) => html`<ellipse transform="rotate(${angle})" cy="-3" rx="1.9" ry="2.8" fill="${metal}"/>`,
  );
  return html`<g transform="translate(57 38)">${petals}<circle r="1.2" fill="#FFD36A"/></g>`;
}

function sun(theme: LogoColours, metal: string): Markup {
  const rays = round(8, (angle) => html`<path transform="rotate(${angle})" d="M0-5.4V-7.2"/>`);
  return html`<g transform="translate(57 38)"><circle r="3.6" fill="${metal}"/><g stroke="${theme.d}" stroke-width="1.1" stroke-linecap="round">${rays}</g></g>`;
}

function ball(): Markup {
  return html`<circle cx="57" cy="38" r="4.1" fill="#fff"/><path fill="#14281C" d="M57 36.2l1.7 1.25-.65 2h-2.1l-.65-2z"/>
    <path fill="none" stroke="#14281C" stroke-width=".7" d="M57 36.2v-2.3M58.7 37.45l2.1-.7M58.05 39.45l1.4 1.9M55.95 39.45l-1.4 1.9M55.3 37.45l-2.1-.7"/>`;
}

/**
 * Returns the theme's sign, or a dot if the theme has none. `metal` is the fill of the logo's «D»: a colour, or the url
 * of a gradient.
 */
export function renderPeakSign(theme: LogoColours, metal: string): Markup {
  if (theme.leaf)
    return html`<path fill="${metal}" transform="translate(57 38) rotate(-14) scale(.5) translate(-12 -12.5)" d="${MAPLE_LEAF_PATH}"/>`;
  if (theme.flake) return flake(theme, metal);
  if (theme.blossom) return blossom(metal);
  if (theme.sun) return sun(theme, metal);
  if (theme.ball) return ball();
  if (theme.spire) {
    return html`<path fill="${metal}" d="M57 25l1.15 13h-2.3z"/><path fill="none" stroke="${theme.d2}" stroke-width=".55" stroke-linejoin="round" d="M57.1 25.3l3 .95-2.9.95"/>
      <circle cx="57" cy="38" r="3.4" fill="${metal}"/>`;
  }
  return html`<circle cx="57" cy="38" r="4" fill="${theme.dd ? theme.dot : metal}"/>`;
}
