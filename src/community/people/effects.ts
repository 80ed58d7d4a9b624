/** The animated background of a profile. It belongs to a sticker of a rank, or to a rank below zero. */
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import type { RatingLevel } from '../rules/ranks';
import { levelSticker, sticker } from './sticker';
import './effects.css';

const FIGURES = '0123456789₿$';
const MX = `ｱｲｳｴｵｶｷｸｹｺｻｼｽｾｿﾀﾁﾂﾃﾄﾅﾆﾇﾈﾉﾊﾋﾌﾍﾎﾏﾐﾑﾒﾓﾔﾕﾖﾗﾘﾙﾚﾛﾜﾝ${FIGURES}`;

const times = <Made>(count: number, make: (i: number) => Made): Made[] =>
  Array.from({ length: count }, (_, i) => make(i));

const part = (cls: string): Markup => html`<i class="fx-${cls}"></i>`;

/** "leaf l" gives elements with the classes `fx-leaf l1`, `fx-leaf l2` and so on. */
const numbered = (cls: string, count: number): Markup[] => times(count, (i) => part(`${cls}${i + 1}`));

/** Returns the same number from 0 to 1 for the same `n`, so that nothing moves when a profile is drawn again. */
function seeded(n: number): number {
  const value = Math.sin(9301 * n + 49297) * 233280;
  return value - Math.floor(value);
}

function candles(): MarkupPart {
  let top = 64;
  const climbing = times(12, (i) => {
    const rising = i % 4 !== 2;
    const height = 10 + Math.round(seeded(i + 1) * 16);
    const [left, delay] = [(4 + 5.2 * i).toFixed(1), (0.32 * i).toFixed(2)];
    top += rising ? -3 - Math.round(seeded(i + 7) * 4) : 4;
    return html`<i class="fx-cdl ${rising ? 'up' : 'dn'}" style="left:${left}%;top:${top}%;height:${height}px;animation-delay:${delay}s"></i>`;
  });
  return [part('grid'), climbing];
}

let katakana: boolean | undefined;

/** Without a Japanese font, a device draws the same placeholder for every character. */
function drawsKatakana(): boolean {
  const [first, second] = ['ｱ', 'ﾎ'].map((sign) => {
    const pen = document.createElement('canvas').getContext('2d', { willReadFrequently: true });
    pen?.fillText(sign, 0, 12);
    return pen?.getImageData(0, 0, 16, 16).data.join();
  });
  return first !== second;
}

function matrix(): MarkupPart {
  katakana ??= drawsKatakana();
  const signs = katakana ? MX : FIGURES;
  const columns = times(16, (c) => {
    const symbols = times(
      12 + Math.round(seeded(c + 3) * 6),
      (j) => signs[Math.floor(seeded(31 * c + j) * signs.length)],
    );
    const left = (6.3 * c).toFixed(1);
    const fall = (2.4 + 2.6 * seeded(c + 11)).toFixed(2);
    const delay = (-4 * seeded(c + 5)).toFixed(2);
    const opacity = (0.45 + 0.55 * seeded(c + 2)).toFixed(2);
    return html`<i class="fx-mx" style="left:${left}%;animation-duration:${fall}s;animation-delay:${delay}s;opacity:${opacity}">${symbols}</i>`;
  });
  return [part('dark'), columns];
}

const FX = new Map<unknown, () => MarkupPart>([
  ['sprout', () => numbered('leaf l', 5)],
  ['bubbles', () => numbered('bub b', 6)],
  ['wave', () => [numbered('wv w', 3), numbered('drop d', 2)]],
  ['candles', candles],
  ['radar', () => [part('sweep'), numbered('ping p', 3), numbered('blip k', 3)]],
  ['crystal', () => [numbered('ray r', 3), numbered('spark k', 4)]],
  ['comet', () => numbered('streak s', 4)],
  ['ufo', () => [part('beam'), part('scan')]],
  ['planet', () => [numbered('moon m', 3), part('orbit')]],
  ['blackhole', () => [part('vortex'), part('vortex v2'), numbered('dust d', 3)]],
  ['fireworks', () => numbered('burst f', 5)],
  ['matrix', matrix],
]);

/** The effect of a rank's sticker. Empty for any other sticker. */
export function fxHtml(badge: string | null | undefined): Markup {
  const parts = FX.get(badge);
  if (!parts) return html``;
  return html`<div class="pv-fx fx-${badge}" aria-hidden="true">${badge !== 'matrix' && part('stars')}${parts()}${sticker(badge, 'fx-big')}</div>`;
}

/** The effect of a rank below zero, which is stronger for lower ranks. Empty for other ranks. */
export function negFxHtml(rank: RatingLevel | null | undefined): Markup {
  if (!rank?.neg) return html``;
  const depth = -rank.i;
  const falling = [part('pulse'), numbered('dn c', 5), depth >= 4 && numbered('glitch g', 2)];
  const parts = depth === 1 ? numbered('paper p', 5) : falling;
  return html`<div class="pv-fx fx-neg fx-ng${depth}" aria-hidden="true">${parts}${levelSticker(rank.key, rank.icon, 0, 'fx-big')}</div>`;
}
