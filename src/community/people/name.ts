import { html, type Markup } from '../../foundation/text/markup';
import { glowOf, type Look } from '../rules/look';
import { glowVars, shimmers } from './glow';
import { badgeHtml } from './sticker';
import './name.css';

/** A person's name in the colours of their highlight, then their sticker. */
export function nameHtml(name: string | null | undefined, look?: Look | null, cls = 'vo-author'): Markup {
  const { badge, glow } = look ?? {};
  const shine = glowOf(glow) && (shimmers(glow) ? ' nm-glow nm-anim' : ' nm-glow');
  return html`<bdi class="${cls}${shine}" style="${glowVars(glow)}" data-name="${shine && name}">${name}</bdi>${badgeHtml(badge)}`;
}
