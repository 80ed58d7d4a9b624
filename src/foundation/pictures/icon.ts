import { ICON_PATHS } from './icon-paths';
import { html, type Markup } from '../text/markup';

/**
 * A line icon. It has the colour of the text around it, and its size comes from the style sheet. An unknown name gives
 * the icon "info".
 */
export function icon(name: string, cls = ''): Markup {
  const path = ICON_PATHS.get(name) ?? ICON_PATHS.get('info');
  return html`<svg class="ic${cls && ` ${cls}`}" viewBox="0 0 24 24" aria-hidden="true"><path d="${path}"/></svg>`;
}
