import { ICON_PATHS } from './icon-paths';
import { html, type Markup } from '../text/markup';

/** A line icon in the colour of its text; its size comes from where it stands. An unknown name draws "info". */
export function icon(name: string, cls = ''): Markup {
  const path = ICON_PATHS.get(name) ?? ICON_PATHS.get('info');
  return html`<svg class="ic${cls && ` ${cls}`}" viewBox="0 0 24 24" aria-hidden="true"><path d="${path}"/></svg>`;
}
