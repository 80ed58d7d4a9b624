/** The theme's icons for the five moods, such as a ship with red sails or a flood. */
import { html, type Markup } from '../../foundation/text/markup';
import { createGradientId, renderSkyIcon } from '../sky/icons';

/**
 * Each `t` mirrors the curve before it, so crests and troughs alternate in steps of 10, from x = 2
 * to 52.
 */
const wave = (y: number, colour: string, className = 'sp-wv'): Markup =>
  html`<path class="${className}" d="${`M2 ${y}q5-4 10 0t10 0 10 0 10 0 10 0`}" stroke="${colour}" stroke-width="2.6"/>`;

const cloud = (fill: string): Markup =>
  html`<g class="sp-cl"><path d="M11 30h24a7 7 0 0 0 0-14 10 10 0 0 0-18.6-3.2 8 8 0 0 0-6.2 9.1A4.1 4.1 0 0 0 11 30z" fill="${fill}" stroke="rgba(0,0,0,.2)"/></g>`;

/**
 * Seven rays in a half circle above the horizon, 30° apart, around the centre of the rising sun at
 * 24, 30. They run from radius 13 to 19, which leaves a gap of 3 around the disc. The first is
 * `M11.0 30.0L5.0 30.0`.
 */
const RAYS = Array.from({ length: 7 }, (_, ray) => {
  const angle = Math.PI * (1 + ray / 6);
  const at = (radius: number): string =>
    `${(24 + radius * Math.cos(angle)).toFixed(1)} ${(30 + radius * Math.sin(angle)).toFixed(1)}`;
  return `M${at(13)}L${at(19)}`;
}).join('');

/**
 * The drops take the classes a, b and c in turn, so each class has two drops and the style sheet
 * can treat the three groups differently.
 */
const DRIZZLE = ['14 34', '20 36', '26 34', '32 36', '17 41', '29 41'].map(
  (from, at) => html`<path class="${'abc'.charAt(at % 3)}" d="${`M${from}l-1.5 4`}"/>`,
);

const SAILS = html`<g class="sp-sail"><path d="M10 34h28l-4 5H14z" fill="#3b2b22" stroke="#1a120c" stroke-width=".8"/>
    <path d="M23 33V9" stroke="#2a1e17" stroke-width="1.6"/>
    <path d="M24 10q12 10 10 22H24z" fill="#E1322F"/><path d="M22 12q-9 9-8 20h8z" fill="#C8201F"/></g>
  ${wave(42, '#3f8fb0')}
  <g class="sp-fw"><circle cx="38" cy="8" r="1.6" fill="#FFD25A"/>
    <path d="M38 4.5v-2M38 11.5v2M34.5 8h-2M41.5 8h2M40.5 5.5 42 4M35.5 5.5 34 4M40.5 10.5 42 12M35.5 10.5 34 12" stroke="#FFD25A" stroke-width="1.3"/></g>`;

/**
 * A function, unlike the other pictures, because its fill refers to the gradient by an id that
 * differs between icons.
 */
const sunrise = (id: string): Markup =>
  html`<g class="sp-rays"><path d="${RAYS}" stroke="#F6C85A" stroke-width="2.6"/></g>
    <path d="M14 30a10 10 0 0 1 20 0z" fill="${`url(#${id})`}"/>${wave(34, '#3f8fb0')}${wave(40, '#2a6f93', 'sp-wv2')}
    <path d="M18 37h12M20 43h8" stroke="#FFE08A" stroke-opacity=".8" stroke-width="1.6"/>`;

/**
 * The gull's stroke is `currentColor`, so a style sheet can recolour it through `color`, which
 * takes precedence over the attribute.
 */
const GREY_SKY = html`${cloud('#B9BEC8')}
  <path class="sp-gull" d="M30 12q3-3 6 0 3-3 6 0" color="#E9E6DF" stroke="currentColor" stroke-width="1.8"/>${wave(40, '#5d7f99')}`;

const RAIN = html`${cloud('#9AA3B2')}<g class="sp-drz" stroke="#9EC6E8" stroke-width="1.6">${DRIZZLE}</g>`;

const FLOOD = html`<g class="sp-flood"><path d="M4 30c6-2 10-14 22-10-5 2-5 7-2 10 4 0 5-5 8-8 2 6 6 11 12 12v12H4z" fill="#2a6f93" stroke="#0f2a44"/>
    <path d="M8 30c5-3 8-9 16-7" stroke="#E8F5FB" stroke-width="2"/></g>
  <path class="sp-up" d="M38 16V4M33 9l5-5 5 5" stroke="#FF6B5E" stroke-width="2.6"/>
  <path d="M4 14h20" stroke="#E8F5FB" stroke-opacity=".6" stroke-width="1.4" stroke-dasharray="3 2" stroke-linecap="butt"/>`;

/**
 * The sunrise is missing here because it needs an id, and the flood because it is the fallback for
 * any other mood.
 */
const PICTURES = new Map([
  ['gold', SAILS],
  ['clouds', GREY_SKY],
  ['rain', RAIN],
]);

/**
 * The same id goes to the gradient and to the sunrise that refers to it; if they differed, the sun
 * would lose its fill. An unknown mood gets the flood and causes no error.
 */
export function renderPetersburgIcon(mood: string, key?: string | number): Markup {
  const id = `${createGradientId('si', key)}s`;
  const disc = html`<radialGradient id="${id}" cx=".4" cy=".35" r=".7">
    <stop stop-color="#FFF4C4"/><stop offset=".55" stop-color="#F6C85A"/><stop offset="1" stop-color="#D9902A"/></radialGradient>`;
  return renderSkyIcon('wx-ic sp-ic', [disc, mood === 'sun' ? sunrise(id) : (PICTURES.get(mood) ?? FLOOD)]);
}
