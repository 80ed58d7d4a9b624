/** The menus of the drawing toolbar: the tools of a group, and what can be hidden. */
import { clamp } from '../../../foundation/helpers';
import { T } from '../../../foundation/i18n';
import { html, type Markup } from '../../../foundation/text/markup';
import { $$ } from '../../../foundation/ui/elements';
import { closeMenuAndRestoreFocus, openMenu, positionBelowAnchor, walk } from '../../../foundation/ui/menus/menus';
import { flag, setFlag } from '../../model/settings';
import { renderToolIcon } from '../sheets/icons';
import { DEF } from '../tools/tools';
import type { ToolGroup } from './groups';
import { closestTarget } from '../../../foundation/ui/click-delegation';

/**
 * The least distance in pixels between a menu opened beside its button and the top or bottom of
 * the window.
 */
const EDGE = 8;

interface List {
  items: Markup[];
  cls?: string;
  /** Whether the menu opens beside its button instead of below. */
  beside: boolean;
  onPick(value: string): void;
}

/**
 * Opens a menu at the anchor and reports the `data-v` of the picked item. If `openMenu` returns
 * nothing, no menu is set up and `onPick` is never called.
 */
function fly(anchor: HTMLElement, { items, cls = '', beside: opensBeside, onPick }: List): void {
  const menu = openMenu(anchor, {
    content: html`${items}`,
    cls: `ck-fly ${cls}`,
    spared: '[data-ckmore], [data-ck="hide"]',
    onKey: (event) => walk(event, $$('.ck-fly .vm-item')),
  });
  if (!menu) return;
  const { element } = menu;
  element.setAttribute('role', 'menu');
  element.style.minWidth = '';
  if (opensBeside) {
    const { right, top } = anchor.getBoundingClientRect();
    element.style.left = `${right + 6}px`;
    // Starts level with the button but moves up if the menu would run out of the window: with a
    // window of 800, a menu of 300 and a button at 600, the top becomes 800 - 300 - 8 = 492.
    element.style.top = `${clamp(top, EDGE, window.innerHeight - element.offsetHeight - EDGE)}px`;
  } else positionBelowAnchor(element, anchor);
  element.addEventListener('click', (event) => {
    const value = closestTarget(event, '[data-v]')?.dataset['v'];
    if (!value) return;
    // The menu is closed before `onPick` runs, so the callback can redraw the toolbar without an
    // open menu hanging on it.
    closeMenuAndRestoreFocus(anchor, element, menu.close);
    onPick(value);
  });
}

function item(role: string, value: string, picture: string, label: string, on: boolean): Markup {
  return html`<button type="button" class="vm-item ${on && 'on'}" role="${role}" aria-checked="${String(on)}" data-v="${value}">${renderToolIcon(picture)}${label}</button>`;
}

export function openToolGroupMenu(
  anchor: HTMLElement,
  group: ToolGroup,
  activeTool: string | null,
  onPick: List['onPick'],
): void {
  const items = group.tools.map((id) => item('menuitemradio', id, id, T(DEF[id].name), id === activeTool));
  fly(anchor, { items, beside: true, onPick });
}

export function openVisibilityMenu(anchor: HTMLElement, opensBeside: boolean, onChange: () => void): void {
  // Read once, when the menu opens, so that 'all' gives both flags the same value. With both on, a
  // fresh reading inside the loop would turn `hide` off, then find that not everything is hidden
  // and leave `hideStudies` on.
  const isAllHidden = flag('hide') && flag('hideStudies');
  const items = [
    item('menuitemcheckbox', 'hide', 'hide', T('Скрыть рисунки'), flag('hide')),
    item('menuitemcheckbox', 'hideStudies', 'studies', T('Скрыть индикаторы'), flag('hideStudies')),
    item('menuitemcheckbox', 'all', 'hidden', T('Скрыть всё'), isAllHidden),
  ];
  const onPick = (value: string): void => {
    for (const name of ['hide', 'hideStudies'] as const) {
      if (value === 'all') setFlag(name, !isAllHidden);
      else if (value === name) setFlag(name, !flag(name));
    }
    // Called once after the loop, so the listener sees both flags in their final state.
    onChange();
  };
  fly(anchor, { items, cls: 'ck-hidemenu', beside: opensBeside, onPick });
}
