/**
 * The animated background of a profile. It depends on the user's sticker, or on the user's rank if the rating is
 * negative.
 */
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import type { RatingLevel } from '../rules/ranks';
import { renderRatingLevelSticker, renderSticker } from './sticker';
import './effects.css';

const DIGITS = '0123456789₿$';
const MATRIX_CHARACTERS = `ｱｲｳｴｵｶｷｸｹｺｻｼｽｾｿﾀﾁﾂﾃﾄﾅﾆﾇﾈﾉﾊﾋﾌﾍﾎﾏﾐﾑﾒﾓﾔﾕﾖﾗﾘﾙﾚﾛﾜﾝ${DIGITS}`;

const repeat = <Made>(count: number, make: (i: number) => Made): Made[] =>
  Array.from({ length: count }, (_, i) => make(i));

const renderPart = (cls: string): Markup => html`<i class="fx-${cls}"></i>`;

/**
 * Renders `count` elements with numbered classes. For example, "leaf l" gives elements with the classes `fx-leaf l1`,
 * `fx-leaf l2` and so on.
 */
const renderNumberedParts = (cls: string, count: number): Markup[] =>
  repeat(count, (i) => renderPart(`${cls}${i + 1}`));

/** Returns the same number from 0 to 1 for the same `n`, so that nothing moves when a profile is drawn again. */
function getPseudoRandom(n: number): number {
  const value = Math.sin(9301 * n + 49297) * 233280;
  return value - Math.floor(value);
}

function renderCandles(): MarkupPart {
  let top = 64;
  const climbing = repeat(12, (i) => {
    const rising = i % 4 !== 2;
    const height = 10 + Math.round(getPseudoRandom(i + 1) * 16);
    const [left, delay] = [(4 + 5.2 * i).toFixed(1), (0.32 * i).toFixed(2)];
    top += rising ? -3 - Math.round(getPseudoRandom(i + 7) * 4) : 4;
    return html`<i class="fx-cdl ${rising ? 'up' : 'dn'}" style="left:${left}%;top:${top}%;height:${height}px;animation-delay:${delay}s"></i>`;
  });
  return [renderPart('grid'), climbing];
}

let canDrawKatakana: boolean | undefined;

/**
 * Whether the device has a Japanese font. Without one, the device draws the same placeholder for every Japanese
 * character.
 */
function detectKatakana(): boolean {
  const [first, second] = ['ｱ', 'ﾎ'].map((sign) => {
    const pen = document.createElement('canvas').getContext('2d', { willReadFrequently: true });
    pen?.fillText(sign, 0, 12);
    return pen?.getImageData(0, 0, 16, 16).data.join();
  });
  return first !== second;
}

function renderMatrix(): MarkupPart {
  canDrawKatakana ??= detectKatakana();
  const signs = canDrawKatakana ? MATRIX_CHARACTERS : DIGITS;
  const columns = repeat(16, (c) => {
    const symbols = repeat(
      12 + Math.round(getPseudoRandom(c + 3) * 6),
      (j) => signs[Math.floor(getPseudoRandom(31 * c + j) * signs.length)],
    );
    const left = (6.3 * c).toFixed(1);
    const fall = (2.4 + 2.6 * getPseudoRandom(c + 11)).toFixed(2);
    const delay = (-4 * getPseudoRandom(c + 5)).toFixed(2);
    const opacity = (0.45 + 0.55 * getPseudoRandom(c + 2)).toFixed(2);
    return html`<i class="fx-mx" style="left:${left}%;animation-duration:${fall}s;animation-delay:${delay}s;opacity:${opacity}">${symbols}</i>`;
  });
  return [renderPart('dark'), columns];
}

const EFFECTS = new Map<unknown, () => MarkupPart>([
  ['sprout', () => renderNumberedParts('leaf l', 5)],
  ['bubbles', () => renderNumberedParts('bub b', 6)],
  ['wave', () => [renderNumberedParts('wv w', 3), renderNumberedParts('drop d', 2)]],
  ['candles', renderCandles],
  ['radar', () => [renderPart('sweep'), renderNumberedParts('ping p', 3), renderNumberedParts('blip k', 3)]],
  ['crystal', () => [renderNumberedParts('ray r', 3), renderNumberedParts('spark k', 4)]],
  ['comet', () => renderNumberedParts('streak s', 4)],
  ['ufo', () => [renderPart('beam'), renderPart('scan')]],
  ['planet', () => [renderNumberedParts('moon m', 3), renderPart('orbit')]],
  ['blackhole', () => [renderPart('vortex'), renderPart('vortex v2'), renderNumberedParts('dust d', 3)]],
  ['fireworks', () => renderNumberedParts('burst f', 5)],
  ['matrix', renderMatrix],
]);

/**
 * Renders the animated background of a profile with the given sticker. The markup is empty if the sticker has no
 * animation.
 */
export function renderAnimatedStickerBackground(badge: string | null | undefined): Markup {
  const parts = EFFECTS.get(badge);
  if (!parts) return html``;
  return html`<div class="pv-fx fx-${badge}" aria-hidden="true">${badge !== 'matrix' && renderPart('stars')}${parts()}${renderSticker(badge, 'fx-big')}</div>`;
}

/**
 * Renders the animated background of a profile whose rating is negative. The animation is stronger for lower ranks.
 * Empty for any other rating.
 */
export function renderNegativeRatingBackground(rank: RatingLevel | null | undefined): Markup {
  if (!rank?.neg) return html``;
  const depth = -rank.i;
  const falling = [
    renderPart('pulse'),
    renderNumberedParts('dn c', 5),
    depth >= 4 && renderNumberedParts('glitch g', 2),
  ];
  const parts = depth === 1 ? renderNumberedParts('paper p', 5) : falling;
  return html`<div class="pv-fx fx-neg fx-ng${depth}" aria-hidden="true">${parts}${renderRatingLevelSticker(rank.key, rank.icon, 0, 'fx-big')}</div>`;
}
