import { createElementFromMarkup, vibrate, getTopSafeAreaInset } from '../elements';
import { unregisterPopover, closeOtherPopover, registerPopover } from './popover';
import { T } from '../../i18n';
import { html, type Markup } from '../../text/markup';
import './menus.css';

/**
 * An item of a drop-down list: a value and its label. The function `openDropdownMenu` translates the label, whereas
 * `openSelectMenu` expects a translated one.
 */
export type MenuItem = readonly [value: string, label: string];

const WINDOW_MARGIN = 8;
const ANCHOR_GAP = 4;

/**
 * Places the menu below the anchor, or above it if there is space only there. If neither place is high enough, the menu
 * may cover the anchor.
 */
export function positionBelowAnchor(menu: HTMLElement, anchor: Pick<Element, 'getBoundingClientRect'>): void {
  const from = anchor.getBoundingClientRect();
  const { offsetWidth: width, offsetHeight: height } = menu;
  const left = Math.max(WINDOW_MARGIN, Math.min(from.left, window.innerWidth - WINDOW_MARGIN - width));
  const highest = WINDOW_MARGIN + getTopSafeAreaInset();
  let top = from.bottom + ANCHOR_GAP;
  if (top + height > window.innerHeight - WINDOW_MARGIN) {
    const over = from.top - height - ANCHOR_GAP;
    top = over > highest ? over : Math.max(highest, window.innerHeight - WINDOW_MARGIN - height);
  }
  menu.style.left = `${left}px`;
  menu.style.top = `${top}px`;
}

export interface MenuHandle {
  element: HTMLElement;
  close(): void;
}

interface MenuOptions {
  content: Markup;
  cls?: string;
  /** The element whose width is the menu's minimum width. By default this is the anchor. */
  box?: HTMLElement;
  /** A selector of elements on which a click doesn't close the menu, because they handle the click themselves. */
  ignoredSelector?: string;
  onKey: (event: KeyboardEvent, close: () => void) => void;
}

/** The menu's name for screen readers, which is that of its button. */
function getMenuLabel(anchor: HTMLElement): string {
  return anchor.getAttribute('aria-label') ?? (anchor instanceof HTMLSelectElement ? '' : anchor.textContent.trim());
}

/**
 * Opens a menu, which the caller must then position. Returns null if the click only closed the menu of the same anchor.
 */
export function openMenu(anchor: HTMLElement, options: MenuOptions): MenuHandle | null {
  if (!closeOtherPopover(anchor)) return null;
  const element = createElementFromMarkup(
    html`<div class="venue-menu ui-menu ${options.cls}" role="listbox" aria-label="${getMenuLabel(anchor)}">${options.content}</div>`,
  );
  element.style.minWidth = `${(options.box ?? anchor).offsetWidth}px`;

  const close = (): void => {
    element.remove();
    anchor.classList.remove('open');
    if (anchor.hasAttribute('aria-expanded')) anchor.setAttribute('aria-expanded', 'false');
    document.removeEventListener('pointerdown', outside, true);
    document.removeEventListener('keydown', key, true);
    unregisterPopover(element);
  };
  const outside = (event: Event): void => {
    const target = event.target as Node | null;
    if (options.ignoredSelector && target instanceof Element && target.closest(options.ignoredSelector)) return;
    if (!element.contains(target) && !anchor.contains(target)) close();
  };
  const key = (event: KeyboardEvent): void => {
    if (event.key === 'Escape') {
      event.preventDefault();
      event.stopPropagation();
      closeMenuAndRestoreFocus(anchor, element, close);
    } else if (event.key === 'Tab') closeMenuAndRestoreFocus(anchor, element, close);
    else options.onKey(event, close);
  };

  document.body.append(element);
  anchor.classList.add('open');
  if (anchor.hasAttribute('aria-expanded')) anchor.setAttribute('aria-expanded', 'true');
  document.addEventListener('pointerdown', outside, true);
  document.addEventListener('keydown', key, true);
  registerPopover(element, anchor, close);
  return { element, close };
}

/** Closes the menu and focuses the anchor if the focus was inside the menu. */
export function closeMenuAndRestoreFocus(anchor: HTMLElement, menu: Element, close: () => void): void {
  const inside = menu.contains(document.activeElement);
  close();
  if (inside) anchor.focus({ preventScroll: true });
}

/**
 * The item that is `step` places after the focused one, or before it if `step` is negative; null beyond the ends of the
 * list. If no item has the focus, this is the first item, or the last one if `step` is negative.
 */
export function findItemNextToFocused(items: readonly HTMLElement[], step: number): HTMLElement | null {
  const at = items.findIndex((item) => item === document.activeElement);
  return items[at < 0 ? (step > 0 ? 0 : items.length - 1) : at + step] ?? null;
}

export function moveFocusByNavigationKey(event: KeyboardEvent, items: HTMLElement[]): void {
  const to =
    event.key === 'ArrowDown'
      ? findItemNextToFocused(items, 1)
      : event.key === 'ArrowUp'
        ? findItemNextToFocused(items, -1)
        : event.key === 'Home'
          ? items[0]
          : event.key === 'End'
            ? items.at(-1)
            : undefined;
  if (to === undefined) return;
  event.preventDefault();
  event.stopPropagation();
  to?.focus();
}

export interface SelectMenuOptions {
  items: readonly MenuItem[];
  value: string;
  onPick: (value: string) => void;
  cls?: string;
  /**
   * The element below which the menu opens, for example the one that draws the border of a field. By default this is
   * the anchor.
   */
  box?: HTMLElement;
  /** Whether the focus stays on the anchor. This is needed for a select element, which handles the keys itself. */
  keepFocus?: boolean;
}

/**
 * Opens a menu in which the user selects a value. The labels of the menu items must already be translated. Returns null
 * if the click only closed the menu of the same anchor.
 */
export function openSelectMenu(anchor: HTMLElement, options: SelectMenuOptions): HTMLElement | null {
  const item = ([value, label]: MenuItem): Markup => {
    const on = value === options.value;
    return html`<button type="button" class="vm-item ${on && 'on'}" role="option" aria-selected="${String(on)}" data-v="${value}">${label}</button>`;
  };
  const list = (): HTMLElement[] => [...(menu?.element.querySelectorAll<HTMLElement>('.vm-item') ?? [])];
  const menu = openMenu(anchor, {
    content: html`${options.items.map(item)}`,
    cls: options.cls,
    box: options.box,
    onKey: (event, close) => {
      if (!options.keepFocus) return moveFocusByNavigationKey(event, list());
      // Enter closes the menu and must not click the main button of the sheet below.
      if (event.key === 'Enter') event.preventDefault();
      close();
    },
  });
  if (!menu) return null;
  positionBelowAnchor(menu.element, options.box ?? anchor);
  menu.element.addEventListener('click', (event) => {
    const chosen = (event.target as Element).closest<HTMLElement>('.vm-item');
    if (!chosen) return;
    vibrate();
    closeMenuAndRestoreFocus(anchor, menu.element, menu.close);
    options.onPick(chosen.dataset['v'] ?? '');
  });
  if (!options.keepFocus)
    (list().find((item) => item.classList.contains('on')) ?? list()[0])?.focus({ preventScroll: true });
  return menu.element;
}

/** Opens a drop-down list below a button. `onPick` is also called if the current value is chosen again. */
export function openDropdownMenu(
  anchor: HTMLElement,
  items: readonly MenuItem[],
  value: string | null | undefined,
  onPick: (value: string) => void,
  cls = '',
): HTMLElement | null {
  return openSelectMenu(anchor, {
    items: items.map(([key, label]) => [key, T(label)] as const),
    value: value ?? '',
    onPick,
    cls,
  });
}
