/** The app's logo and the community's mark, as the pages show them. */
import { esc, html, type Markup, trustAsHtml } from '../../foundation/text/markup';
import { QZ } from '../../foundation/qz';
import { skin } from './skins';

let drawn = 0;

/** Fills the box that the page gives it; every copy has inner ids of its own. */
export function logo(cls = '', style = ''): Markup {
  return html`<span class="lg-wrap jv${cls && ` ${cls}`}" ${style && html`style="${trustAsHtml(esc(style))}"`}>${QZ.jvLogo?.(skin().id, { id: `l${++drawn}` })}</span>`;
}

export function voiceLogo(): Markup | undefined {
  return QZ.voiceMark?.(skin().id);
}
