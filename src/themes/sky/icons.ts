/** SVG parts for the icons with which themes such as autumn and winter show the portfolio's mood. */
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import './sky.css';

let made = 0;

/**
 * Returns an id for a gradient. With a `key` it is always the same, so redrawing the icon doesn't restart its
 * animation.
 */
export const createGradientId = (prefix: string, key?: string | number): string => `${prefix}${key ?? ++made}`;

export const renderSkyIcon = (classes: string, parts: MarkupPart): Markup =>
  html`<svg class="${classes}" viewBox="0 0 48 48" fill="none" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${parts}</svg>`;

/**
 * Returns an icon's part, drawn around the origin, moved to `x` and `y` and scaled. A group around the part holds the
 * position, because animations use the part's own transform.
 */
export const placePart = (x: number, y: number, scale: number, piece: MarkupPart): Markup =>
  html`<g transform="translate(${x} ${y}) scale(${scale})">${piece}</g>`;

export const renderSun = (id: string): Markup =>
  html`<radialGradient id="${id}" cx=".38" cy=".34" r=".72">
      <stop stop-color="#FFF1B8"/><stop offset=".55" stop-color="#FFC94A"/><stop offset="1" stop-color="#F28C28"/>
    </radialGradient>
    <g class="wx-rays"><path d="M0-14v-5M0 14v5M14 0h5M-14 0h-5M10 10l3.5 3.5M-10 10l-3.5 3.5M10-10l3.5-3.5M-10-10l-3.5-3.5" stroke="#FFB938" stroke-width="2.6"/></g>
    <circle r="10" fill="${`url(#${id})`}"/>`;

export const MOON = html`<path d="M-2.5-12.7A13 13 0 1 0 12.7 2.5 11 11 0 0 1-2.5-12.7z" fill="#F6EFD2" stroke="#B9AE84" stroke-width=".7"/>
  <circle class="wx-star" cx="9" cy="-10" r="1.6" fill="#E9C96A"/><circle class="wx-star b" cx="16" cy="-4" r="1.2" fill="#E9C96A"/>`;

export const renderCloud = (fill: string, className = 'wx-cl'): Markup =>
  html`<path class="${className}" d="M-10 10a7.5 7.5 0 0 1-1-14.9 10.5 10.5 0 0 1 20.2-1.1A8 8 0 0 1 10 10z" fill="${fill}" stroke="#1C2028" stroke-opacity=".35" stroke-width=".8"/>`;
