/**
 * Ignores the second click of a double click if the first one has put another control under the pointer. Otherwise the
 * second click could confirm a dialog that has just opened, or hit the next row of a list after the first click has
 * deleted one.
 * The Enter key is ignored, too, if a sheet has just opened or closed, unless the user caused this with a click or
 * another key.
 */
import { isIdOrDataAttribute } from './markup-pieces';
import { isTimePickerOpen } from './menus/time-picker';
import { getTimeOfLastSheetChange, getTopSheet } from './sheets/stack';

const DOUBLE_CLICK_MS = 500;
/**
 * The user can't have read a dialog that has been open for a shorter time than this. An Enter key press in this time is
 * probably left over from typing.
 */
const MIN_READING_MS = 1000;
/**
 * A click is never ignored if the previous click and the last opening or closing of a sheet were both longer ago than
 * this.
 */
const MAX_REPEAT_MS = 1500;
const MAX_DISTANCE_PX = 30;

interface ClickedControl {
  element: Element;
  /** The child of the body that contains the control: the page, a sheet or a menu. */
  layer: Element | null;
  /**
   * A selector for controls of the same kind: the control's id and data attributes, without values that are numbers,
   * because these are usually positions in a list or page numbers. Empty if the control has neither an id nor a data
   * attribute.
   */
  selector: string;
  /**
   * The number of rows that contain a control of the same kind as the clicked one. If the number is smaller at the next
   * click, a row was deleted and another row has moved into its place.
   */
  rowCount: number;
  /**
   * Whether the control is made for repeated clicks (`data-more-presses`). A quick second click isn't ignored if it
   * hits another such control, for example the close button of the next tab.
   */
  isRepeatable: boolean;
}

interface UserInput {
  at: number;
  /**
   * The sheet or time picker that was in front after the click or key press had taken effect. For the Enter key, the
   * one that was in front before. If another one is in front when the user presses Enter shortly afterwards, that key
   * press is ignored.
   */
  frontLayer: unknown;
  /** The position and the control of a click. Missing if the input was a key press or typing. */
  click?: { began: number; x: number; y: number; on: ClickedControl };
}

let lastInput: UserInput | null = null;
let isMouse = false;

const listIdentityAttributes = (element: Element): string[] => element.getAttributeNames().filter(isIdOrDataAttribute);

function createSelector(element: Element): string {
  const named = listIdentityAttributes(element).map((name) => {
    const value = element.getAttribute(name) ?? '';
    return /^-?\d+$/.test(value) ? `[${name}]` : `[${name}="${CSS.escape(value)}"]`;
  });
  return named.length > 0 ? element.localName + named.join('') : '';
}

/**
 * Returns the control that a click on this element activates, or else the closest ancestor with an id or data
 * attribute.
 */
function findControl(clicked: Element): Element {
  const control = clicked.closest('button, a, label, summary, select, input, textarea');
  if (control) return (control instanceof HTMLLabelElement && control.control) || control;
  let around = clicked;
  while (listIdentityAttributes(around).length === 0 && around.parentElement && around.parentElement !== document.body)
    around = around.parentElement;
  return around;
}

/**
 * Whether a control is made for repeated clicks. An example is a tab's close button: after a click, the close button of
 * the next tab moves under the pointer.
 */
const isRepeatable = (element: Element): boolean => element.closest('[data-more-presses]') !== null;

function describeControl(clicked: Element): ClickedControl {
  const element = findControl(clicked);
  const kind = createSelector(element);
  const rows = kind === '' ? [] : [...document.querySelectorAll(kind)].map(({ parentElement }) => parentElement);
  return {
    element,
    layer: element.closest('body > *'),
    selector: kind,
    rowCount: new Set(rows).size,
    isRepeatable: isRepeatable(element),
  };
}

/**
 * Whether `clicked` belongs to the same control as the first click. The control may have been rendered again in the
 * meantime, so another control of the same kind on the same page or sheet counts as the same one. If a row of the list
 * was deleted, the result is false, because the clicked control then belongs to another row. Two controls that are made
 * for repeated clicks always count as the same one, for example the close buttons of two tabs.
 */
function isSameControl(first: ClickedControl, clicked: Element | null): boolean {
  if (!clicked) return false;
  const now = describeControl(clicked);
  if (first.isRepeatable && now.isRepeatable) return true;
  const same =
    now.element === first.element ||
    (now.selector !== '' && now.selector === first.selector && now.layer === first.layer);
  return same && now.rowCount >= first.rowCount;
}

/**
 * Whether an event comes less than half a second after the previous input, or less than `minReadingMs` milliseconds
 * after a sheet has opened or closed.
 */
function isSoonAfter({ at }: UserInput, { timeStamp }: Event, minReadingMs: number): boolean {
  return timeStamp - at < DOUBLE_CLICK_MS || timeStamp - getTimeOfLastSheetChange() < minReadingMs;
}

/**
 * Whether a click hits a button in the footer of a sheet that has just opened. The rest of the sheet can be clicked at
 * once.
 */
function hitsUnreadSheetFooter({ target, timeStamp }: Event): boolean {
  const sheet = getTopSheet();
  return sheet !== null && timeStamp - sheet.openedAt < MIN_READING_MS && sheet.foot.contains(target as Node);
}

/**
 * Whether a click belongs to a double click. For a mouse the system counts the clicks, with the speed that the user has
 * set. For touch the time is compared, because Safari on phones always counts one. A touch on a button in the footer of
 * a sheet that has just opened counts as a double click, too.
 */
function isRepeatedClick(press: UserInput, event: MouseEvent): boolean {
  return isMouse ? event.detail > 1 : isSoonAfter(press, event, DOUBLE_CLICK_MS) || hitsUnreadSheetFooter(event);
}

function cancelEvent(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

/** The time picker or sheet to which the Enter key goes, or null if none is open. */
const getFrontLayer = (): unknown => (isTimePickerOpen() ? 'time' : getTopSheet());

let inputWithoutFrontLayer: UserInput | null = null;

function recordFrontLayer(): void {
  if (inputWithoutFrontLayer) inputWithoutFrontLayer.frontLayer = getFrontLayer();
  inputWithoutFrontLayer = null;
}

/**
 * Records which sheet is in front once a click, or a key press other than Enter, has taken effect. An Enter soon
 * afterwards is ignored only if another sheet has come to the front since then.
 */
function recordFrontLayerLater(press: UserInput): void {
  inputWithoutFrontLayer = press;
  // `onKey` calls `recordFrontLayer` itself, because on a busy page the next key press may be handled before this
  // timer.
  setTimeout(recordFrontLayer);
}

function onPointer(event: MouseEvent): void {
  const { target, clientX: x, clientY: y, timeStamp, type } = event;
  // Clicks without a pointer come from the keyboard, a screen reader or the app itself.
  if (!(target instanceof Element) || (type === 'click' && event.detail === 0)) return;
  const clicked = lastInput?.click;
  if (
    lastInput &&
    clicked &&
    timeStamp - Math.max(clicked.began, getTimeOfLastSheetChange()) < MAX_REPEAT_MS &&
    Math.hypot(x - clicked.x, y - clicked.y) < MAX_DISTANCE_PX &&
    isRepeatedClick(lastInput, event) &&
    // If the first control is still in its place, the page hasn't changed there. A click on another control beside it
    // is then intended and isn't ignored.
    !isSameControl(clicked.on, target) &&
    !isSameControl(clicked.on, document.elementFromPoint(clicked.x, clicked.y))
  ) {
    cancelEvent(event);
    // A third click right after an ignored one is compared with the second.
    lastInput.at = timeStamp;
  } else if (type === 'click') {
    lastInput = {
      at: timeStamp,
      frontLayer: getFrontLayer(),
      click: { began: timeStamp, x, y, on: describeControl(target) },
    };
    recordFrontLayerLater(lastInput);
  }
}

function onKey(event: KeyboardEvent): void {
  recordFrontLayer();
  const now = getFrontLayer();
  const isEnter = event.key === 'Enter';
  if (isEnter && lastInput && lastInput.frontLayer !== now && isSoonAfter(lastInput, event, MIN_READING_MS))
    return cancelEvent(event);
  lastInput = { at: event.timeStamp, frontLayer: now };
  if (!isEnter) recordFrontLayerLater(lastInput);
}

/** Records in which sheet the user types. `onKey` does this too, but some phone keyboards send no key events. */
function onInput({ timeStamp }: Event): void {
  lastInput ??= { at: timeStamp, frontLayer: null };
  lastInput.frontLayer = getFrontLayer();
}

/**
 * Listens on the window in the capturing phase, so that a click can be ignored before the handlers of the page receive
 * it.
 */
export function installDoubleClickGuard(): void {
  addEventListener('pointerdown', ({ pointerType }) => (isMouse = pointerType === 'mouse'), { capture: true });
  for (const type of ['mousedown', 'click'] as const) addEventListener(type, onPointer, { capture: true });
  addEventListener('keydown', onKey, { capture: true });
  addEventListener('input', onInput, { capture: true });
}
