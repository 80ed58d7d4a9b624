import { html, type Markup } from '../../foundation/text/markup';
import { glowOf, type ProfileLook } from '../rules/look';
import { glowVars, isProfileGlowAnimated } from './glow';
import { badgeHtml } from './sticker';
import './name.css';

/** A user's name in the colours of their highlight, followed by their sticker. */
export function nameHtml(name: string | null | undefined, look?: ProfileLook | null, cls = 'vo-author'): Markup {
  const { badge, glow } = look ?? {};
  const shine = glowOf(glow) && (isProfileGlowAnimated(glow) ? ' nm-glow nm-anim' : ' nm-glow');
  return html`<bdi class="${cls}${shine}" style="${glowVars(glow)}" data-name="${shine && name}">${name}</bdi>${badgeHtml(badge)}`;
}
