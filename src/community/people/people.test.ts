// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { html, type MarkupPart } from '../../foundation/text/markup';
import { BADGES, isRankSticker } from '../rules/look';
import { getRatingLevel } from '../rules/ranks';
import { renderAvatar } from './avatar';
import { renderAnimatedStickerBackground, renderNegativeRatingBackground } from './effects';
import { renderUserName } from './name';
import { renderSticker } from './sticker';
import { $$, $, createElementFromMarkup } from '../../foundation/ui/elements';

const drawn = (part: MarkupPart): HTMLElement => createElementFromMarkup(html`<div>${part}</div>`);
const styleOf = (part: MarkupPart, selector: string) => $(selector, drawn(part))?.getAttribute('style');

test.each([
  ['abc', 'AB', 234],
  ['__', '?', 160],
  ['', '?', 63],
])('without a photo, the avatar of "%s" shows %s on the hue %d', (name, letters, hue) => {
  const circle = renderAvatar(null, name);
  expect([drawn(circle).textContent, styleOf(circle, '.av')]).toEqual([letters, `--av:36px;--avh:${hue}`]);
});

test.each(['constructor', '"><img src=x>'])(
  '%s is shown as plain text if it is a name, and ignored if it is a photo, a sticker or a glow',
  (odd) => {
    const name = drawn([renderUserName(odd, { badge: odd, glow: odd }), renderAnimatedStickerBackground(odd)]);
    expect([name.textContent, $$('*', name).length]).toEqual([odd, 1]);
    expect($('img, .av-ring', drawn(renderAvatar(odd, odd, 40, odd)))).toBeNull();
  },
);

test('a sticker shows its own part of the sprite sheet', () => {
  expect(styleOf(renderSticker('coin'), '.stk')).toContain('background-size:800% 500%;background-position:100% 25%');
});

test('only the stickers of ranks have an animated effect, and generated effects always look the same', () => {
  for (const [key] of BADGES)
    expect([key, String(renderAnimatedStickerBackground(key)) !== '']).toEqual([key, isRankSticker(key)]);
  expect(styleOf(renderAnimatedStickerBackground('candles'), '.fx-cdl:last-of-type')).toBe(
    'left:61.2%;top:26%;height:24px;animation-delay:3.52s',
  );
  expect(styleOf(renderAnimatedStickerBackground('matrix'), '.fx-mx')).toBe(
    'left:0.0%;animation-duration:4.57s;animation-delay:-0.43s;opacity:0.63',
  );
});

test.each([
  [0, [0, 0, 0]],
  [-1, [5, 0, 0]],
  [-149, [0, 5, 0]],
  [-150, [0, 5, 2]],
])('a rating of %d shows this many papers, falling candles and glitches: %j', (rating, counts) => {
  const layer = drawn(renderNegativeRatingBackground(getRatingLevel(rating)));
  expect(['.fx-paper', '.fx-dn', '.fx-glitch'].map((part) => $$(part, layer).length)).toEqual(counts);
});
