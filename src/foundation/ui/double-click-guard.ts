/**
 * One press is one deed. The second press of a double one is meant for what the first one hit, and nothing else takes it:
 * neither what has come up under the finger since, nor what lay under something that has gone, nor the next row of a list.
 * Else a question is answered before anybody has read it. Enter goes to whatever is in front, as a finger to its place.
 */
import { isIdentityAttribute } from './markup-pieces';
import { isTimePickerOpen } from './menus/time-picker';
import { changedAt, getTopSheet } from './sheets/stack';

const AGAIN_MS = 500;
/** Nobody reads a question sooner. Whoever has typed a code still looks at the keys, and presses Enter from habit. */
const UNREAD_MS = 1000;
/** Whoever goes on pressing for longer than this means what is there by now. */
const HURRY_MS = 1500;
const NEAR_PX = 30;

interface Thing {
  element: Element;
  /** The page, a sheet, a menu: what stands by itself in the body. */
  layer: Element | null;
  /** What it says it is, but for numbers: they tell a place in a list, or the page that an arrow leads to. Empty when it says nothing. */
  kind: string;
  /** How many rows have one of its kind. A list that has lost one shows the next row in its place. */
  rows: number;
  /** It says that whatever comes in its place may be pressed as quickly, when that says so, too. */
  isForMore: boolean;
}

interface Press {
  at: number;
  /** What Enter went to after it. */
  front: unknown;
  /** Of a finger or a mouse. */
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

/** The control that a press there is for, or the nearest thing around that says who it is. */
function pressedAt(hit: Element): Element {
  const control = hit.closest('button, a, label, summary, select, input, textarea');
  if (control) return (control instanceof HTMLLabelElement && control.control) || control;
  let around = hit;
  while (namesOf(around).length === 0 && around.parentElement && around.parentElement !== document.body)
    around = around.parentElement;
  return around;
}

/** What is meant to be pressed on and on, as the crosses of tabs that move up. */
const isForMore = (element: Element): boolean => element.closest('[data-more-presses]') !== null;

function thingAt(hit: Element): Thing {
  const element = pressedAt(hit);
  const kind = kindOf(element);
  const rows = kind === '' ? [] : [...document.querySelectorAll(kind)].map(({ parentElement }) => parentElement);
  return { element, layer: element.closest('body > *'), kind, rows: new Set(rows).size, isForMore: isForMore(element) };
}

/** Drawn anew it is still the same. */
function isStill(first: Thing, hit: Element | null): boolean {
  if (!hit) return false;
  const now = thingAt(hit);
  if (first.isForMore && now.isForMore) return true;
  const same =
    now.element === first.element || (now.kind !== '' && now.kind === first.kind && now.layer === first.layer);
  return same && now.rows >= first.rows;
}

/** A question may come long after the press that asked for it: from then on it wants `unread` milliseconds. */
function soonAfter({ at }: Press, { timeStamp }: Event, unread: number): boolean {
  return timeStamp - at < AGAIN_MS || timeStamp - changedAt() < unread;
}

/** A sheet is answered at its foot. All else that it shows is pressed as quickly as one likes. */
function answersUnread({ target, timeStamp }: Event): boolean {
  const sheet = getTopSheet();
  return sheet !== null && timeStamp - sheet.openedAt < UNREAD_MS && sheet.foot.contains(target as Node);
}

/** A mouse's presses are counted by the system, as quick as its owner has set. Safari on a phone tells of each that it is the first. */
function isAgain(press: Press, event: MouseEvent): boolean {
  return byMouse ? event.detail > 1 : soonAfter(press, event, AGAIN_MS) || answersUnread(event);
}

function drop(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

/** What Enter goes to. */
const front = (): unknown => (isTimePickerOpen() ? 'time' : getTopSheet());

let unfollowed: Press | null = null;

function followUp(): void {
  if (unfollowed) unfollowed.front = front();
  unfollowed = null;
}

/** What a press brings up at once is expected: a click its sheet, Escape the one under that which goes, a letter the search. */
function expectItsDeed(press: Press): void {
  unfollowed = press;
  // A busy page may hear the next key first.
  setTimeout(followUp);
}

function onPointer(event: MouseEvent): void {
  const { target, clientX: x, clientY: y, timeStamp, type } = event;
  // A click without a pointer comes from a key, from what reads the screen aloud or from the app itself.
  if (!(target instanceof Element) || (type === 'click' && event.detail === 0)) return;
  const hit = last?.hit;
  if (
    last &&
    hit &&
    timeStamp - Math.max(hit.began, changedAt()) < HURRY_MS &&
    Math.hypot(x - hit.x, y - hit.y) < NEAR_PX &&
    isAgain(last, event) &&
    // What lies beside it, and lay there before, is pressed as quickly as one likes.
    !isStill(hit.on, target) &&
    !isStill(hit.on, document.elementFromPoint(hit.x, hit.y))
  ) {
    drop(event);
    // A third one right after it is no more than the second.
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

/** Not every keyboard of a phone tells its keys. */
function onInput({ timeStamp }: Event): void {
  last ??= { at: timeStamp, front: null };
  last.front = front();
}

/** In the capturing phase of the window, so that nothing has answered yet. */
export function guardDoubleClicks(): void {
  addEventListener('pointerdown', ({ pointerType }) => (byMouse = pointerType === 'mouse'), { capture: true });
  for (const type of ['mousedown', 'click'] as const) addEventListener(type, onPointer, { capture: true });
  addEventListener('keydown', onKey, { capture: true });
  addEventListener('input', onInput, { capture: true });
}
