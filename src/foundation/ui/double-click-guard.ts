/**
 * Ignores the second click of a double click unless it hits the same control as the first. Otherwise it could confirm a
 * dialog that has just opened, or hit the next row of a list after the first click has deleted one. The Enter key is
 * treated in the same way.
 */
import { isIdentityAttribute } from './markup-pieces';
import { isTimePickerOpen } from './menus/time-picker';
import { changedAt, getTopSheet } from './sheets/stack';

const AGAIN_MS = 500;
/**
 * A dialog that has been open for less than this hasn't been read yet. Enter may still be pressed out of habit after
 * typing.
 */
const UNREAD_MS = 1000;
/** After this time a click is always meant for what is visible. */
const HURRY_MS = 1500;
const NEAR_PX = 30;

interface Thing {
  element: Element;
  /** The child of the body that contains the control: the page, a sheet or a menu. */
  layer: Element | null;
  /**
   * A selector for controls of the same kind: the control's id and data attributes, without values that are numbers,
   * because these are positions in a list or page numbers. Empty if it has none.
   */
  kind: string;
  /** The number of rows with such a control. If a row was deleted, the next row has taken its place. */
  rows: number;
  /** Whether this control may be clicked repeatedly even when another one has taken its place (`data-more-presses`). */
  isForMore: boolean;
}

interface Press {
  at: number;
  /** The sheet or time picker that was in front after this click or key press. */
  front: unknown;
  /** Only for a click of a mouse or finger. */
  hit?: { began: number; x: number; y: number; on: Thing };
}

let last: Press | null = null;
let byMouse = false;

const namesOf = (element: Element): string[] => element.getAttributeNames().filter(isIdentityAttribute);

function kindOf(element: Element): string {
  const named = namesOf(element).map((name) => {
    const value = element.getAttribute(name) ?? '';
    return /^-?\d+$/.test(value) ? `[${name}]` : `[${name}="${CSS.escape(value)}"]`;
  });
  return named.length > 0 ? element.localName + named.join('') : '';
}

/**
 * Returns the control that a click on this element activates, or else the closest ancestor with an id or data
 * attribute.
 */
function pressedAt(clicked: Element): Element {
  const control = clicked.closest('button, a, label, summary, select, input, textarea');
  if (control) return (control instanceof HTMLLabelElement && control.control) || control;
  let around = clicked;
  while (namesOf(around).length === 0 && around.parentElement && around.parentElement !== document.body)
    around = around.parentElement;
  return around;
}

/** Whether a control is made for repeated clicks, such as the close buttons of tabs that move up. */
const isForMore = (element: Element): boolean => element.closest('[data-more-presses]') !== null;

function thingAt(clicked: Element): Thing {
  const element = pressedAt(clicked);
  const kind = kindOf(element);
  const rows = kind === '' ? [] : [...document.querySelectorAll(kind)].map(({ parentElement }) => parentElement);
  return { element, layer: element.closest('body > *'), kind, rows: new Set(rows).size, isForMore: isForMore(element) };
}

/** Whether a click there would hit the same control as the first one, even if it was rendered again. */
function isStill(first: Thing, clicked: Element | null): boolean {
  if (!clicked) return false;
  const now = thingAt(clicked);
  if (first.isForMore && now.isForMore) return true;
  const same =
    now.element === first.element || (now.kind !== '' && now.kind === first.kind && now.layer === first.layer);
  return same && now.rows >= first.rows;
}

/**
 * Whether an event follows a click too closely. If a sheet has opened or closed since, `minReadingMs` milliseconds must
 * have passed after that.
 */
function soonAfter({ at }: Press, { timeStamp }: Event, minReadingMs: number): boolean {
  return timeStamp - at < AGAIN_MS || timeStamp - changedAt() < minReadingMs;
}

/**
 * Whether a click hits a button in the footer of a sheet that has just opened. The rest of the sheet can be clicked at
 * once.
 */
function answersUnread({ target, timeStamp }: Event): boolean {
  const sheet = getTopSheet();
  return sheet !== null && timeStamp - sheet.openedAt < UNREAD_MS && sheet.foot.contains(target as Node);
}

/**
 * Whether a click belongs to a double click. For a mouse the system counts the clicks, with the speed that the user has
 * set. For touch the time is compared, because Safari on phones always counts one.
 */
function isAgain(press: Press, event: MouseEvent): boolean {
  return byMouse ? event.detail > 1 : soonAfter(press, event, AGAIN_MS) || answersUnread(event);
}

function drop(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

/** The sheet or time picker that receives the Enter key. */
const front = (): unknown => (isTimePickerOpen() ? 'time' : getTopSheet());

let unfollowed: Press | null = null;

function followUp(): void {
  if (unfollowed) unfollowed.front = front();
  unfollowed = null;
}

/**
 * Remembers what is in front after a click or key press, because a sheet that it opens or closes at once is expected by
 * the user.
 */
function expectItsDeed(press: Press): void {
  unfollowed = press;
  // On a busy page the next key press may be handled before this timer.
  setTimeout(followUp);
}

function onPointer(event: MouseEvent): void {
  const { target, clientX: x, clientY: y, timeStamp, type } = event;
  // Clicks without a pointer come from the keyboard, a screen reader or the app itself.
  if (!(target instanceof Element) || (type === 'click' && event.detail === 0)) return;
  const clicked = last?.hit;
  if (
    last &&
    clicked &&
    timeStamp - Math.max(clicked.began, changedAt()) < HURRY_MS &&
    Math.hypot(x - clicked.x, y - clicked.y) < NEAR_PX &&
    isAgain(last, event) &&
    // Other controls that were there before can be clicked at once.
    !isStill(clicked.on, target) &&
    !isStill(clicked.on, document.elementFromPoint(clicked.x, clicked.y))
  ) {
    drop(event);
    // A third click right after an ignored one is compared with the second.
    last.at = timeStamp;
  } else if (type === 'click') {
    last = { at: timeStamp, front: front(), hit: { began: timeStamp, x, y, on: thingAt(target) } };
    expectItsDeed(last);
  }
}

function onKey(event: KeyboardEvent): void {
  followUp();
  const now = front();
  const isEnter = event.key === 'Enter';
  if (isEnter && last && last.front !== now && soonAfter(last, event, UNREAD_MS)) return drop(event);
  last = { at: event.timeStamp, front: now };
  if (!isEnter) expectItsDeed(last);
}

/** Handles typing on phones, where some keyboards send no key events. */
function onInput({ timeStamp }: Event): void {
  last ??= { at: timeStamp, front: null };
  last.front = front();
}

/** Listens in the capturing phase of the window, before any other handler. */
export function guardDoubleClicks(): void {
  addEventListener('pointerdown', ({ pointerType }) => (byMouse = pointerType === 'mouse'), { capture: true });
  for (const type of ['mousedown', 'click'] as const) addEventListener(type, onPointer, { capture: true });
  addEventListener('keydown', onKey, { capture: true });
  addEventListener('input', onInput, { capture: true });
}
