import { html, type Markup } from '../../foundation/text/markup';
import { findGlow, type ProfileLook } from '../rules/look';
import { renderGlowCssVariables, isProfileGlowAnimated } from './glow';
import { renderStickerWithTooltip } from './sticker';
import './name.css';

/** A user's name in the colours of their highlight, followed by their sticker. */
export function renderUserName(name: string | null | undefined, look?: ProfileLook | null, cls = 'vo-author'): Markup {
  const { badge, glow } = look ?? {};
  const shine = findGlow(glow) && (isProfileGlowAnimated(glow) ? ' nm-glow nm-anim' : ' nm-glow');
  return html`<bdi class="${cls}${shine}" style="${renderGlowCssVariables(glow)}" data-name="${shine && name}">${name}</bdi>${renderStickerWithTooltip(badge)}`;
}
