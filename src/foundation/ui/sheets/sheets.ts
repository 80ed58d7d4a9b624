/** Opens and closes sheets. A sheet is the app's dialog: a panel over the page with a title, a body and buttons. */
import { createElementFromMarkup, vibrate } from '../elements';
import { closePopover, closePopoverAnchoredIn } from '../menus/popover';
import { restoreFocus, makeKeyboardScrollable, focusDialog } from '../focus';
import { T } from '../../i18n';
import { icon } from '../../pictures/icon';
import { html, Markup, setInnerHtml } from '../../text/markup';
import { makeDraggable } from './drag';
import { addToSheetStack, removeFromSheetStack, getOpenSheets, isSheetPausingThemes } from './stack';
import { shimmerPlaceholders } from '../motion/shimmer';
import { closeTimePicker } from '../menus/time-picker';
import { restartAnimatedThemes } from '../motion/wake-themes';
import './sheets.css';

export type SheetButtonHandler = (sheet: Sheet, button: HTMLButtonElement) => void;

export interface SheetButton {
  text: string;
  /**
   * The CSS class of a sheet's button: "primary" for the one that Enter clicks, "danger" for a destructive one, "ghost"
   * for one without background.
   */
  cls?: string;
  icon?: string;
  id?: string;
  onClick?: SheetButtonHandler;
}

export interface SheetHeaderAction {
  icon: string;
  label: string;
  id?: string;
  onClick?: SheetButtonHandler;
}

export interface SheetOptions {
  title?: string;
  body?: Markup | Element;
  cls?: string;
  headActions?: readonly SheetHeaderAction[];
  buttons?: readonly SheetButton[];
  /**
   * Whether the buttons of the footer are stacked. The first button is then at the bottom, where the thumb reaches it.
   */
  stack?: boolean;
  /** Whether the sheet lies above the lock screen; only for sheets of the lock screen itself. */
  overLock?: boolean;
  /** Whether the page below the sheet stays visible and usable. */
  modeless?: boolean;
  /** Whether the page below the sheet is neither dimmed nor blurred, and animated themes continue. */
  live?: boolean;
  onClose?: () => void;
  onOpen?: (sheet: Sheet) => void;
}

export interface Sheet {
  readonly el: HTMLElement;
  readonly body: HTMLElement;
  /** The sheet's footer with the buttons. It isn't on the page if the sheet has no buttons. */
  readonly foot: HTMLElement;
  closed: boolean;
  /** When the sheet was opened, in the time of `performance.now`. */
  readonly openedAt: number;
  readonly live: boolean;
  readonly modeless: boolean;
  readonly title: string;
  readonly cls: string;
  /** The markup of the sheet's body; null if the body was given as an element. */
  readonly src: string | null;
  /**
   * Closes the sheet. With `silent`, `onClose` isn't called. A caller may replace this function, for example to ask
   * before typed text is lost.
   */
  close(silent?: boolean): void;
}

const CLOSE_ANIMATION_MS = 260;
let titleCount = 0;

function createSheetElement(title: string, modeless: boolean): HTMLElement {
  const id = `sheet-title-${++titleCount}`;
  return createElementFromMarkup(html`<section class="sheet" role="dialog" tabindex="-1" ${modeless ? '' : html`aria-modal="true"`} aria-labelledby="${id}">
    <div class="sheet-head"><h2 class="title ell" id="${id}">${title}</h2>
      <button type="button" class="icon-btn" data-close aria-label="${T('Закрыть')}">${icon('close')}</button></div>
    <div class="sheet-body"></div>
    <div class="sheet-foot"></div>
  </section>`);
}

function getSheetPart(sheet: HTMLElement, selector: string): HTMLElement {
  const found = sheet.querySelector<HTMLElement>(selector);
  if (!found) throw new Error(`a sheet without ${selector}`);
  return found;
}

/**
 * Returns the CSS classes that place the sheet above an open chart, menu or lock screen, and those that decide how its
 * backdrop behaves.
 */
function listLayerClasses(options: SheetOptions): string[] {
  const marks: [string, unknown][] = [
    ['over-chart', document.querySelector('.chart-fs')],
    ['over-drawer', document.querySelector('.drawer.show')],
    ['over-lock', options.overLock],
    ['modeless', options.modeless],
    ['live', options.live],
  ];
  return marks.filter(([, on]) => on).map(([name]) => name);
}

function addClickHandler(sheet: Sheet, button: HTMLButtonElement, onClick?: SheetButtonHandler): void {
  button.addEventListener('click', () => {
    if (sheet.closed) return;
    vibrate();
    onClick?.(sheet, button);
  });
}

function createHeaderButton(action: SheetHeaderAction): HTMLButtonElement {
  return createElementFromMarkup(html`<button type="button" class="icon-btn" ${action.id ? html`id="${action.id}"` : ''}
    aria-label="${action.label}" title="${action.label}">${icon(action.icon)}</button>`);
}

function createFooterButton(button: SheetButton): HTMLButtonElement {
  return createElementFromMarkup(
    html`<button type="button" class="btn ${button.cls}" ${button.id ? html`id="${button.id}"` : ''}>${button.icon ? icon(button.icon) : ''}<span class="btn-t">${button.text}</span></button>`,
  );
}

/**
 * Closes an open sheet with the same content, so that a second click on the button that opened it replaces the sheet.
 */
function closeIdenticalSheets(title: string, cls: string, src: string | null): void {
  if (!title || src === null) return;
  const same = getOpenSheets().filter((open) => open.title === title && open.cls === cls && open.src === src);
  for (const open of same) open.close();
}

export function openSheet(options: SheetOptions): Sheet {
  const { title = '', cls = '', body = html`` } = options;
  const src = body instanceof Markup ? body.toString() : null;
  shimmerPlaceholders();
  closeIdenticalSheets(title, cls, src);
  closePopover();

  const backdrop = createElementFromMarkup(html`<div class="veil"></div>`);
  const element = createSheetElement(title, options.modeless === true);
  const bodyElement = getSheetPart(element, '.sheet-body');
  const foot = getSheetPart(element, '.sheet-foot');
  const closeButton = getSheetPart(element, '[data-close]');
  element.classList.add(...cls.split(/\s+/).filter(Boolean));
  for (const name of listLayerClasses(options)) {
    element.classList.add(name);
    backdrop.classList.add(name);
  }
  if (body instanceof Markup) setInnerHtml(bodyElement, body);
  else bodyElement.append(body);

  const opener = document.activeElement;
  const handle: Sheet = {
    el: element,
    body: bodyElement,
    foot,
    closed: false,
    openedAt: performance.now(),
    title,
    cls,
    src,
    live: options.live === true,
    modeless: options.modeless === true,
    close(silent = false) {
      if (handle.closed) return;
      handle.closed = true;
      removeFromSheetStack(handle);
      closePopoverAnchoredIn(element);
      closeTimePicker();
      // The backdrop covers the page until it has faded out. The sheet can't be used anymore in this time.
      element.inert = true;
      for (const leaving of [element, backdrop]) {
        leaving.classList.remove('show');
        setTimeout(() => leaving.remove(), CLOSE_ANIMATION_MS);
      }
      restoreFocus(element, opener);
      if (!isSheetPausingThemes()) restartAnimatedThemes();
      if (!silent) options.onClose?.();
    },
  };

  for (const action of options.headActions ?? []) {
    const button = createHeaderButton(action);
    addClickHandler(handle, button, action.onClick);
    closeButton.before(button);
  }
  for (const given of options.buttons ?? []) {
    const button = createFooterButton(given);
    addClickHandler(handle, button, given.onClick);
    if (options.stack) foot.prepend(button);
    else foot.append(button);
  }
  foot.classList.toggle('stack', options.stack === true);
  if (!options.buttons?.length) foot.remove();

  // `close` is called through `handle`, because the sheet's owner may have replaced the function.
  backdrop.addEventListener('click', () => handle.close());
  closeButton.addEventListener('click', () => handle.close());
  makeDraggable(element);
  document.body.append(backdrop, element);
  addToSheetStack(handle);
  if (!handle.modeless) focusDialog(element);
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      if (handle.closed) return;
      makeKeyboardScrollable(bodyElement);
      backdrop.classList.add('show');
      element.classList.add('show');
    }),
  );
  if (options.onOpen) setTimeout(() => options.onOpen?.(handle), 30);
  return handle;
}
