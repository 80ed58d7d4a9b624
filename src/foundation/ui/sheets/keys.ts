/**
 * Handles the keys Enter, Escape and Tab in sheets, which are the app's dialogs. Enter, for example, clicks the primary
 * button.
 */
import { isPopoverOpen } from '../menus/popover';
import { trapFocus } from '../focus';
import { native } from '../../native';
import { QZ } from '../../qz';
import { closeTopSheet, getTopSheet } from './stack';
import type { Sheet } from './sheets';

const HANDLES_ENTER_ITSELF = 'textarea, [contenteditable], [data-noenter], input[type="search"], [role="searchbox"]';
const CONTROLS = 'button, a, select, summary';

/**
 * The button that Enter clicks: the enabled primary button in the sheet's footer, unless it is destructive. Null if
 * there is no such button or more than one.
 */
export function findPrimaryButton(sheet: Sheet): HTMLButtonElement | null {
  if (sheet.closed || !sheet.foot.isConnected) return null;
  const buttons = [...sheet.foot.querySelectorAll<HTMLButtonElement>('.btn.primary:not(.danger)')].filter(
    (button) => !button.disabled && !button.hidden && button.getClientRects().length > 0,
  );
  return buttons.length === 1 ? (buttons[0] ?? null) : null;
}

/**
 * Whether a control was focused with the keyboard. Enter then activates this control instead of the sheet's primary
 * button.
 */
function hasVisibleFocus(control: Element): boolean {
  try {
    return control.matches(':focus-visible');
  } catch {
    return true;
  }
}

function isPlainEnter(event: KeyboardEvent): boolean {
  return (
    !event.repeat &&
    !event.isComposing &&
    event.keyCode !== 229 &&
    !event.shiftKey &&
    !event.ctrlKey &&
    !event.altKey &&
    !event.metaKey
  );
}

function clickPrimaryButton(event: KeyboardEvent, sheet: Sheet): void {
  if (!isPlainEnter(event) || isPopoverOpen()) return;
  const target = event.target instanceof Element && event.target !== document.body ? event.target : null;
  if (target) {
    if (!sheet.el.contains(target) || target.closest(HANDLES_ENTER_ITSELF)) return;
    const control = target.closest(CONTROLS);
    if (control && (hasVisibleFocus(control) || control.closest('.sheet-head, .sheet-foot'))) return;
  }
  const main = findPrimaryButton(sheet);
  if (!main) return;
  event.preventDefault();
  // A field fires its change event when it loses the focus. This must happen before the click on the main button, as it
  // does with a mouse.
  if (target instanceof HTMLInputElement) target.blur();
  main.click();
}

/**
 * Goes one step back, which usually closes the topmost sheet. Does nothing while a menu is open, because the menu
 * handles Escape itself. Does nothing in the Windows program either, whose native host handles Escape for the whole
 * page.
 */
function handleEscape(event: KeyboardEvent): void {
  if (native.desktop || isPopoverOpen()) return;
  event.preventDefault();
  if (QZ.onBack) QZ.onBack();
  else closeTopSheet();
}

/**
 * Handles Enter, Escape and Tab for the topmost sheet. The listener runs in the bubbling phase, so that a sheet's own
 * handler can handle a key first.
 */
export function installSheetShortcuts(): void {
  document.addEventListener('keydown', (event) => {
    const sheet = getTopSheet();
    if (!sheet || event.defaultPrevented) return;
    if (event.key === 'Enter') clickPrimaryButton(event, sheet);
    else if (event.key === 'Escape') handleEscape(event);
    else if (event.key === 'Tab' && !sheet.modeless && !isPopoverOpen()) trapFocus(sheet.el, event);
  });
}
