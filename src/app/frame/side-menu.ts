/** The menu that slides in from the left: the account, the portfolios, and buttons that open pages and sheets. */
import { pf } from '../pf';
import { restoreFocus, trapFocus, focusDialog } from '../../foundation/ui/focus';
import { T } from '../../foundation/i18n';
import { html, setInnerHtml } from '../../foundation/text/markup';
import { QZ } from '../../foundation/qz';
import { redrawCurrentPage } from '../pages/navigation';
import { state } from '../state';
import { updateBell } from './bell';
import { getSideMenuItemGroups, openProfileOrSignIn } from './side-menu-items';
import { renderSideMenu } from './side-menu-markup';
import './side-menu.css';
import { createElementFromMarkup, vibrate } from '../../foundation/ui/elements';

interface Menu {
  panel: HTMLElement;
  veil: HTMLElement;
  opener: Element | null;
}

let menu: Menu | null = null;

function renderMenu({ panel }: Menu): void {
  setInnerHtml(panel, renderSideMenu());
  updateBell();
  QZ.update?.mark();
}

function closeMenu(): void {
  if (!menu) return;
  const { panel, veil, opener } = menu;
  menu = null;
  // The backdrop still takes clicks, so that the second click of a double one doesn't reach the page.
  panel.inert = true;
  for (const leaving of [panel, veil]) {
    leaving.classList.remove('show');
    setTimeout(() => leaving.remove(), 260);
  }
  restoreFocus(panel, opener);
}

/** Closes the menu, and runs `next` after the given time, when the menu has almost slid out of view. */
function closeThen(ms: number, next: () => void): void {
  closeMenu();
  setTimeout(next, ms);
}

function openMenuItem(id: string): void {
  const item =
    id === 'profile'
      ? { open: openProfileOrSignIn }
      : getSideMenuItemGroups()
          .flat()
          .find((one) => one.id === id);
  closeThen(200, () => item?.open());
}

/** Draws the menu again, and the settings page if it is open, after a portfolio was changed in its own menu. */
function redrawMenuAndSettings(): void {
  if (menu) renderMenu(menu);
  if (state.view === 'settings') redrawCurrentPage();
}

function handleClick(event: Event): void {
  const clicked = event.target;
  if (!(clicked instanceof Element)) return;
  const button = clicked.closest<HTMLElement>(
    '[data-pftoggle], [data-pfmenu], [data-pfopen], [data-pfnew], [data-menu-close], [data-menu]',
  );
  if (!button) return;
  vibrate();
  const { pftoggle, pfmenu, pfopen, pfnew, menu: id } = button.dataset;
  if (pftoggle !== undefined) pf.toggleDrop(button);
  else if (pfmenu !== undefined) pf.menu(pfmenu, redrawMenuAndSettings);
  else if (pfopen !== undefined) {
    if (pfopen !== pf.current()) closeThen(220, () => pf.open(pfopen));
  } else if (pfnew !== undefined) closeThen(220, () => pf.createDialog());
  else if (id === undefined) closeMenu();
  else openMenuItem(id);
}

/** A swipe to the left with one finger closes the menu. */
function closeBySwipe(panel: HTMLElement): void {
  let start: Touch | undefined;
  panel.addEventListener(
    'touchstart',
    ({ touches }) => {
      start = touches.length === 1 ? touches[0] : undefined;
    },
    { passive: true },
  );
  panel.addEventListener('touchend', ({ changedTouches: [end] }) => {
    if (!start || !end) return;
    const left = start.clientX - end.clientX;
    if (left > 60 && left > Math.abs(end.clientY - start.clientY)) closeMenu();
  });
}

function handleKeys(panel: HTMLElement): void {
  panel.addEventListener('keydown', (event) => {
    if (event.key === 'Tab') trapFocus(panel, event);
    if (event.key !== 'Escape' || event.defaultPrevented) return;
    event.preventDefault();
    closeMenu();
  });
}

export function openSideMenu(): void {
  if (menu) return;
  const veil = createElementFromMarkup(html`<div class="dr-veil"></div>`);
  const panel = createElementFromMarkup(
    html`<aside class="drawer" role="dialog" aria-modal="true" tabindex="-1" aria-label="${T('Меню')}"></aside>`,
  );
  const opened: Menu = { panel, veil, opener: document.activeElement };
  menu = opened;
  document.body.append(veil, panel);
  renderMenu(opened);
  veil.addEventListener('click', closeMenu);
  panel.addEventListener('click', handleClick);
  closeBySwipe(panel);
  handleKeys(panel);
  focusDialog(panel);
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      if (menu !== opened) return;
      panel.classList.add('show');
      veil.classList.add('show');
    }),
  );
}

/** Lets other modules open and close the side menu, and tells whether it is open. */
export const drawer = {
  open: openSideMenu,
  close: closeMenu,
  isOpen: () => menu !== null,
};
