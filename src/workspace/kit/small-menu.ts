import type { Markup } from '../../foundation/text/markup';
import {
  openMenu,
  type MenuHandle,
  positionBelowAnchor,
  moveFocusByNavigationKey,
} from '../../foundation/ui/menus/menus';
import { $$ } from '../../foundation/ui/elements';

interface SmallMenuOptions {
  cls: string;
  content: Markup;
  /** The point in the window, in pixels, at which the menu opens. By default, it opens below its button. */
  at?: { x: number; y: number };
}

/** Opens a menu. Returns null if the menu of the same button was open, because the click then only closes it. */
export function openSmallMenu(
  anchor: HTMLElement,
  { cls, content, at: position }: SmallMenuOptions,
): MenuHandle | null {
  const getFocusableElements = (): HTMLElement[] => (menu ? $$('button, input:enabled', menu.element) : []);
  const menu = openMenu(anchor, {
    cls,
    content,
    onKey: (event) => moveFocusByNavigationKey(event, getFocusableElements()),
  });
  if (!menu) return null;
  menu.element.setAttribute('role', 'menu');
  positionBelowAnchor(
    menu.element,
    position ? { getBoundingClientRect: () => new DOMRect(position.x, position.y) } : anchor,
  );
  return menu;
}
