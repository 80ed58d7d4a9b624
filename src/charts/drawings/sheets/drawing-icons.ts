/** The icons of the drawing tools and of the buttons in their toolbars. */
import { ICON_PATHS } from '../../../foundation/pictures/icon-paths';
import { html, type Markup } from '../../../foundation/text/markup';
import { DRAWING_TOOLS, TOOL_IDS } from '../tools/drawing-tools';

/**
 * Icons that the drawing toolbars call by another name than the rest of the app. The key is the toolbars' name, the
 * value the app's.
 */
const APP_ICON_NAMES = { clear: 'trash', hide: 'eye', hidden: 'eyeOff', more: 'chevR' };

export const DRAWING_ICONS: ReadonlyMap<string, string | undefined> = new Map([
  ...TOOL_IDS.map((id) => [id, DRAWING_TOOLS[id].icon] as const),
  ...Object.entries(APP_ICON_NAMES).map(([name, theirs]) => [name, ICON_PATHS.get(theirs)] as const),
  ...Object.entries({
    cursor: 'M6 3.5 19 12l-6 1.5-3 6z',
    erase: 'M8.5 20 3.8 15.3 14 5l6.2 6.2L11.5 20M8.5 10.6l6.2 6.2M8.5 20H20',
    studies: 'M3.5 20h17M4 14.5l4.5-7 5 7L20 5',
    magnet: 'M5 4h4.5v8.5a2.5 2.5 0 0 0 5 0V4H19v8.5a7 7 0 0 1-14 0zM5 8.5h4.5M14.5 8.5H19',
    keep: 'M3.5 13.5 13.5 3.5l3 3-10 10h-3zM13.5 16h7.5v5h-7.5zM15.2 16v-1.5a2 2 0 0 1 4.1 0V16',
    unlock: 'M5.5 10.5h13v10h-13zM8.2 10.5V7a3.8 3.8 0 0 1 7.4-1.2M12 14.2v2.6',
    undo: 'M8.5 4.5 4 9l4.5 4.5M4 9h10.5a5.2 5.2 0 0 1 0 10.5H10',
    width: 'M4 5h16M4 10.5h16v1H4zM4 17h16v2.4H4zM4 18.2h16',
    dash: 'M4 6h16M4 12h3M10.5 12h3M17 12h3M4 18h.1M8 18h.1M12 18h.1M16 18h.1M20 18h.1',
    order: 'M8 19V5M4.5 8.5 8 5l3.5 3.5M16 5v14M12.5 15.5 16 19l3.5-3.5',
  }),
]);

/**
 * Renders the icon with this name. The icons of the drawing toolbars take precedence over those of the rest of the app.
 */
export function renderToolIcon(iconName: string): Markup {
  const path = DRAWING_ICONS.get(iconName) ?? ICON_PATHS.get(iconName);
  return html`<svg class="ic ck-ic" viewBox="0 0 24 24" aria-hidden="true"><path d="${path}"/></svg>`;
}

/** Renders a button with an icon and no text. `isPressed` is left out for a button that isn't a toggle. */
export function renderDrawingIconButton(
  attribute: Markup,
  picture: Markup,
  label: string,
  isPressed?: boolean,
): Markup {
  const pressed = isPressed !== undefined && html`aria-pressed="${String(isPressed)}"`;
  return html`<button type="button" class="ck-btn ${isPressed && 'on'}" ${attribute} title="${label}" aria-label="${label}" ${pressed}>${picture}</button>`;
}
