/** The app's logo and the community's mark, as the pages show them. */
import { esc, html, type Markup, trusted } from '../../foundation/text/markup';
import { QZ } from '../../foundation/qz';
import { skin } from './skins';

let drawn = 0;

/** Fills the box that the page gives it; every copy has inner ids of its own. */
export function logo(cls = '', style = ''): Markup {
  return html`<span class="lg-wrap jv${cls && ` ${cls}`}" ${style && html`style="${trusted(esc(style))}"`}>${QZ.jvLogo?.(skin().id, { id: `l${++drawn}` })}</span>`;
}

const PLAIN_MARK = html`<svg class="vo-mark" viewBox="0 0 40 40" aria-hidden="true">
  <defs><linearGradient id="vo-plain" x2="1" y2="1"><stop stop-color="#7C5CFF"/><stop offset="1" stop-color="#22C1EE"/></linearGradient></defs>
  <rect width="40" height="40" rx="12" fill="url(#vo-plain)"/>
  <path fill="#fff" d="M11 12h18a3 3 0 0 1 3 3v8.6a3 3 0 0 1-3 3H17.5L12 31v-4.4h-1a3 3 0 0 1-3-3V15a3 3 0 0 1 3-3z"/>
  <path fill="none" stroke="#5B47E0" stroke-width="2.1" stroke-linecap="round" d="M14 17.9v2.8M18 15.9v6.8M22 17.1v4.4M26 18.4v1.8"/></svg>`;

export function voiceLogo(): Markup {
  return QZ.voiceMark?.(skin().id) ?? PLAIN_MARK;
}
