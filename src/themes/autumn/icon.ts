import { MAPLE } from '../../app/look/maple';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { isMood, type Mood } from '../mood/moods';
import { at, cloud, gradientId, iconOf, MOON, sun } from '../sky/icons';

const LEAF = html`<g class="wx-lf"><path d="${MAPLE}" fill="#F08A2A" stroke="#6B3410" stroke-width=".8"/></g>`;
const BOLT = html`<path class="wx-bolt" d="M24 24l-5 11h4.5l-2 10 9-13h-5l3.5-8z" fill="#FFD23E"/>`;

const drop = (turn: string, x: number): Markup =>
  html`<path class="wx-drop ${turn}" d="M${x} 32l-1.4 4" stroke="#4FA3F0" stroke-width="2.2"/>`;

/** `shine` is the sun, or the moon at night. */
const ICONS: Record<Mood, (shine: Markup) => MarkupPart> = {
  gold: (shine) => [at(19, 19, 0.8, shine), at(25, 23, 0.9, LEAF)],
  sun: (shine) => at(24, 24, 1, shine),
  clouds: () => [at(31, 17, 0.75, cloud('#8D929C', 'wx-cl2')), at(22, 27, 1, cloud('#D3D6DC'))],
  rain: () => [drop('a', 17), drop('b', 25), drop('c', 33), at(24, 20, 1, cloud('#B9BEC8'))],
  storm: () => [drop('a', 15), drop('c', 35), at(24, 19, 1, cloud('#666C7A')), BOLT],
};

export function autumnIcon(mood: string, night: boolean, key?: string | number): Markup {
  return iconOf('wx-ic', isMood(mood) && ICONS[mood](night ? MOON : sun(gradientId('wxs', key))));
}
