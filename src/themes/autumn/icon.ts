import { MAPLE_LEAF_PATH } from '../../app/appearance/maple-leaf-path';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { isMood, type Mood } from '../mood/moods';
import { placePart, renderCloud, createGradientId, renderSkyIcon, MOON, renderSun } from '../sky/icons';

const LEAF = html`<g class="wx-lf"><path d="${MAPLE_LEAF_PATH}" fill="#F08A2A" stroke="#6B3410" stroke-width=".8"/></g>`;
const BOLT = html`<path class="wx-bolt" d="M24 24l-5 11h4.5l-2 10 9-13h-5l3.5-8z" fill="#FFD23E"/>`;

const drop = (turn: string, x: number): Markup =>
  html`<path class="wx-drop ${turn}" d="M${x} 32l-1.4 4" stroke="#4FA3F0" stroke-width="2.2"/>`;

/** Draws the icon of each mood. `shine` is the picture of the sun, or of the moon at night. */
const ICONS: Record<Mood, (shine: Markup) => MarkupPart> = {
  gold: (shine) => [placePart(19, 19, 0.8, shine), placePart(25, 23, 0.9, LEAF)],
  sun: (shine) => placePart(24, 24, 1, shine),
  clouds: () => [
    placePart(31, 17, 0.75, renderCloud('#8D929C', 'wx-cl2')),
    placePart(22, 27, 1, renderCloud('#D3D6DC')),
  ],
  rain: () => [drop('a', 17), drop('b', 25), drop('c', 33), placePart(24, 20, 1, renderCloud('#B9BEC8'))],
  storm: () => [drop('a', 15), drop('c', 35), placePart(24, 19, 1, renderCloud('#666C7A')), BOLT],
};

export function renderAutumnIcon(mood: string, night: boolean, key?: string | number): Markup {
  return renderSkyIcon('wx-ic', isMood(mood) && ICONS[mood](night ? MOON : renderSun(createGradientId('wxs', key))));
}
