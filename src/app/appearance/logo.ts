/** The logos of the app and of its community, in the colours of the current theme. */
import { escapeHtml, html, type Markup, trustAsHtml } from '../../foundation/text/markup';
import { QZ } from '../../foundation/qz';
import { getActiveSkin } from './skins';

let drawn = 0;

/**
 * The app's logo, which fills the element around it. Each copy has its own ids inside the SVG, because an id must be
 * unique on the page.
 */
export function renderThemedAppLogo(cls = '', style = ''): Markup {
  return html`<span class="lg-wrap jv${cls && ` ${cls}`}" ${style && html`style="${trustAsHtml(escapeHtml(style))}"`}>${QZ.jvLogo?.(getActiveSkin().id, { id: `l${++drawn}` })}</span>`;
}

/** The logo of the community, or undefined if the code that draws it isn't loaded. */
export function renderThemedCommunityLogo(): Markup | undefined {
  return QZ.voiceMark?.(getActiveSkin().id);
}
