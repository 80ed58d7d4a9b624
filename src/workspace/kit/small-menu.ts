import type { Markup } from '../../foundation/text/markup';
import { openMenu, type MenuHandle, positionBelowAnchor, walk } from '../../foundation/ui/menus/menus';
import { $$ } from '../../foundation/ui/elements';

interface SmallMenu {
  cls: string;
  content: Markup;
  /** Where it opens instead of under its button. */
  at?: { x: number; y: number };
}

/** Null when the press only closed the menu of this same button. */
export function openSmallMenu(anchor: HTMLElement, { cls, content, at }: SmallMenu): MenuHandle | null {
  const stops = (): HTMLElement[] => (menu ? $$('button, input:enabled', menu.element) : []);
  const menu = openMenu(anchor, { cls, content, onKey: (event) => walk(event, stops()) });
  if (!menu) return null;
  menu.element.setAttribute('role', 'menu');
  positionBelowAnchor(menu.element, at ? { getBoundingClientRect: () => new DOMRect(at.x, at.y) } : anchor);
  return menu;
}
