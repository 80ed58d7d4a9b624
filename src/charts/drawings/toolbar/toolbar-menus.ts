/** The menus of the drawing toolbar: one with the tools of a group, and one that hides drawings and indicators. */
import { clamp } from '../../../foundation/helpers';
import { T } from '../../../foundation/i18n';
import { html, type Markup } from '../../../foundation/text/markup';
import { $$ } from '../../../foundation/ui/elements';
import {
  closeMenuAndRestoreFocus,
  openMenu,
  positionBelowAnchor,
  moveFocusByNavigationKey,
} from '../../../foundation/ui/menus/menus';
import { isDrawingToolbarOptionOn, setDrawingToolbarOption } from '../../model/chart-settings';
import { renderToolIcon } from '../sheets/drawing-icons';
import { DRAWING_TOOLS } from '../tools/drawing-tools';
import type { ToolGroup } from './tool-groups';
import { findClosestTarget } from '../../../foundation/ui/click-delegation';

/**
 * The least distance in pixels between a menu that opens beside its button and the top or bottom
 * edge of the window.
 */
const WINDOW_MARGIN = 8;

interface ToolbarMenu {
  items: Markup[];
  cls?: string;
  /** Whether the menu opens beside its button instead of below. */
  opensBeside: boolean;
  /**
   * Receives the `data-v` value of the chosen item, after the menu has been closed.
   */
  onPick(value: string): void;
}

/**
 * Opens a menu at a toolbar button, places it and reports the chosen item. Both menus of the
 * toolbar go through here, so they share keyboard movement, position rules and closing.
 */
function openToolbarMenu(anchor: HTMLElement, { items, cls = '', opensBeside, onPick }: ToolbarMenu): void {
  const menu = openMenu(anchor, {
    content: html`${items}`,
    cls: `ck-fly ${cls}`,
    ignoredSelector: '[data-ckmore], [data-ck="hide"]',
    onKey: (event) => moveFocusByNavigationKey(event, $$('.ck-fly .vm-item')),
  });
  if (!menu) return;
  const { element } = menu;
  element.setAttribute('role', 'menu');
  // Clears any inline minimum width before the menu is measured and placed, which leaves its width
  // to the style sheet.
  element.style.minWidth = '';
  if (opensBeside) {
    // The menu lines up with the top of its button unless it would leave the window. In a window
    // 800 pixels high, a menu of 300 pixels for a button at 600 is moved up to 492, which is 800 -
    // 300 - 8.
    const { right, top } = anchor.getBoundingClientRect();
    element.style.left = `${right + 6}px`;
    element.style.top = `${clamp(top, WINDOW_MARGIN, window.innerHeight - element.offsetHeight - WINDOW_MARGIN)}px`;
  } else positionBelowAnchor(element, anchor);
  element.addEventListener('click', (event) => {
    const value = findClosestTarget(event, '[data-v]')?.dataset['v'];
    if (!value) return;
    // The menu closes and focus returns to the button before the callback runs, because the
    // callback may render the toolbar again.
    closeMenuAndRestoreFocus(anchor, element, menu.close);
    onPick(value);
  });
}

function renderMenuItem(role: string, value: string, picture: string, label: string, on: boolean): Markup {
  return html`<button type="button" class="vm-item ${on && 'on'}" role="${role}" aria-checked="${String(on)}" data-v="${value}">${renderToolIcon(picture)}${label}</button>`;
}

/**
 * Each tool's id serves as both the item's value and its icon. If no tool is active, `activeTool`
 * is null and no item is checked.
 */
export function openToolGroupMenu(
  anchor: HTMLElement,
  group: ToolGroup,
  activeTool: string | null,
  onPick: ToolbarMenu['onPick'],
): void {
  const items = group.tools.map((id) =>
    renderMenuItem('menuitemradio', id, id, T(DRAWING_TOOLS[id].name), id === activeTool),
  );
  openToolbarMenu(anchor, { items, opensBeside: true, onPick });
}

export function openVisibilityMenu(anchor: HTMLElement, opensBeside: boolean, onChange: () => void): void {
  // Computed once when the menu opens, so 'all' gives both options the same new value. If only
  // drawings are hidden, this is false and 'all' hides both; if both are hidden, 'all' shows both.
  const isAllHidden = isDrawingToolbarOptionOn('hide') && isDrawingToolbarOptionOn('hideStudies');
  const items = [
    renderMenuItem('menuitemcheckbox', 'hide', 'hide', T('Скрыть рисунки'), isDrawingToolbarOptionOn('hide')),
    renderMenuItem(
      'menuitemcheckbox',
      'hideStudies',
      'studies',
      T('Скрыть индикаторы'),
      isDrawingToolbarOptionOn('hideStudies'),
    ),
    renderMenuItem('menuitemcheckbox', 'all', 'hidden', T('Скрыть всё'), isAllHidden),
  ];
  const onPick = (value: string): void => {
    for (const name of ['hide', 'hideStudies'] as const) {
      if (value === 'all') setDrawingToolbarOption(name, !isAllHidden);
      else if (value === name) setDrawingToolbarOption(name, !isDrawingToolbarOptionOn(name));
    }
    // Runs once after the loop, so the caller sees both options already updated.
    onChange();
  };
  openToolbarMenu(anchor, { items, cls: 'ck-hidemenu', opensBeside, onPick });
}
