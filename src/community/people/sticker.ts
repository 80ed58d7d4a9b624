/** Renders stickers and the pictures of ranks, which are cut out of sprite sheets. */
import { T } from '../../foundation/i18n';
import { html, type Markup, trustAsHtml } from '../../foundation/text/markup';
import { findBadge, isRankSticker } from '../rules/look';
import { type StickerSheet, STICKER_SHEETS } from '../stickers/sticker-sheets';
import './sticker.css';

type OptionalKey = string | null | undefined;

const percentAlong = (place: number, places: number): number => (places > 1 ? (place / (places - 1)) * 100 : 0);

/**
 * Renders a picture from a sprite sheet, or returns null if the sheet has no picture for `key`. Without a `size`, the
 * picture scales with the text around it.
 */
function renderSprite(
  { src, cols, rows, index }: StickerSheet,
  key: string,
  cls: string,
  size?: number,
): Markup | null {
  const cell = index[key];
  if (cell === undefined) return null;
  const [x, y] = [percentAlong(cell % cols, cols), percentAlong(Math.floor(cell / cols), rows)];
  return html`<span class="stk ${cls}" style="background-image:url(${trustAsHtml(src)});background-size:${cols * 100}% ${rows * 100}%;background-position:${x}% ${y}%;${renderSizeStyle(size)}"></span>`;
}

function renderSizeStyle(size?: number): Markup {
  return size ? html`--stk:${size}px` : html``;
}

function renderEmoji(emoji: string, cls: string, size?: number): Markup {
  return html`<span class="stk stk-emo ${cls}" style="${renderSizeStyle(size)}">${emoji}</span>`;
}

/** Renders a sticker, or its emoji if the sprite sheet has no picture of it. Empty for an unknown key. */
export function renderSticker(key: OptionalKey, cls = '', size?: number): Markup {
  const badge = findBadge(key);
  if (!badge) return html``;
  return (
    renderSprite(STICKER_SHEETS.badges, badge[0], isRankSticker(key) ? `stk-sp ${cls}` : cls, size) ??
    renderEmoji(badge[1], cls, size)
  );
}

/**
 * Renders the picture of a rank, or `emoji` if the sprite sheet has no such picture. `key` is "lv0" to "lv11", or "ng1"
 * to "ng7" for the ranks of negative ratings.
 */
export function renderRatingLevelSticker(key: string, emoji = '', size?: number, cls = ''): Markup {
  return renderSprite(STICKER_SHEETS.levels, key, `lv-stk ${cls}`, size) ?? renderEmoji(emoji, `lv-stk ${cls}`, size);
}

/**
 * Renders a picture beside a user's name. `tooltip` says what the picture means, as a Russian phrase that is translated
 * here.
 */
export function renderPictureWithTooltip(picture: Markup, tooltip: string, cls = ''): Markup {
  return html`<span class="pf-bdg ${cls}" role="img" title="${T(tooltip)}" aria-label="${T(tooltip)}">${picture}</span>`;
}

/** Renders the sticker beside a user's name, with the sticker's name as a tooltip. Empty for an unknown key. */
export function renderStickerWithTooltip(key: OptionalKey, cls = ''): Markup {
  const badge = findBadge(key);
  return badge ? renderPictureWithTooltip(renderSticker(key), badge[2], cls) : html``;
}
