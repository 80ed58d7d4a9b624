/**
 * One press is one deed. The second press of a double one is meant for what the first one hit, and nothing else takes it:
 * neither what has come up under the finger since, nor what lay under something that has gone, nor the next row of a list.
 * Else a question is answered before anybody has read it. Enter goes to whatever is in front, as a finger to its place.
 */
import { tellsWho } from './markup-pieces';
import { timePopOpen } from './menus/time-picker';
import { changedAt, topSheet } from './sheets/stack';

const AGAIN_MS = 500;
/** Whoever has typed a code still looks at the keys, and presses Enter from habit. */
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
}

type Press = { at: number } & ({ began: number; x: number; y: number; on: Thing } | { front: unknown });

let last: Press | null = null;
let byMouse = false;

const namesOf = (element: Element): string[] => element.getAttributeNames().filter(tellsWho);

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

function thingAt(hit: Element): Thing {
  const element = pressedAt(hit);
  const kind = kindOf(element);
  const rows = kind === '' ? [] : [...document.querySelectorAll(kind)].map(({ parentElement }) => parentElement);
  return { element, layer: element.closest('body > *'), kind, rows: new Set(rows).size };
}

/** Drawn anew it is still the same. */
function isStill(first: Thing, hit: Element | null): boolean {
  if (!hit) return false;
  const now = thingAt(hit);
  const same =
    now.element === first.element || (now.kind !== '' && now.kind === first.kind && now.layer === first.layer);
  return same && now.rows >= first.rows;
}

/** A question may come long after the press that asked for it: from then on it wants `unread` milliseconds. */
function soonAfter({ at }: Press, { timeStamp }: Event, unread: number): boolean {
  return timeStamp - at < AGAIN_MS || timeStamp - changedAt() < unread;
}

/** A mouse's presses are counted by the system, as quick as its owner has set. Safari on a phone tells of each that it is the first. */
function isAgain(press: Press, event: MouseEvent): boolean {
  return byMouse ? event.detail > 1 : soonAfter(press, event, AGAIN_MS);
}

function drop(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

function onPointer(event: MouseEvent): void {
  const { target, clientX, clientY, timeStamp, type } = event;
  // A click without a pointer comes from a key, from what reads the screen aloud or from the app itself.
  if (!(target instanceof Element) || (type === 'click' && event.detail === 0)) return;
  if (
    last &&
    'on' in last &&
    timeStamp - Math.max(last.began, changedAt()) < HURRY_MS &&
    Math.hypot(clientX - last.x, clientY - last.y) < NEAR_PX &&
    isAgain(last, event) &&
    // What lies beside it, and lay there before, is pressed as quickly as one likes.
    !isStill(last.on, target) &&
    !isStill(last.on, document.elementFromPoint(last.x, last.y))
  ) {
    drop(event);
    // A third one right after it is no more than the second.
    last.at = timeStamp;
  } else if (type === 'click') last = { at: timeStamp, began: timeStamp, x: clientX, y: clientY, on: thingAt(target) };
}

/** What Enter goes to. */
const front = (): unknown => (timePopOpen() ? 'time' : topSheet());

function onKey(event: KeyboardEvent): void {
  const now = front();
  const isEnter = event.key === 'Enter';
  if (isEnter && last && 'front' in last && last.front !== now && soonAfter(last, event, UNREAD_MS)) return drop(event);
  const press = { at: event.timeStamp, front: now };
  last = press;
  // What another key brings up at once is expected: Escape the sheet under the one that goes, a letter the search.
  if (!isEnter) setTimeout(() => (press.front = front()));
}

/** Not every keyboard of a phone tells its keys. What a press has chosen from a list is told like this, too. */
function onInput({ timeStamp }: Event): void {
  if (!last || 'front' in last) last = { at: timeStamp, front: front() };
}

/** In the capturing phase of the window, so that nothing has answered yet. */
export function watchSecondPresses(): void {
  addEventListener('pointerdown', ({ pointerType }) => (byMouse = pointerType === 'mouse'), { capture: true });
  for (const type of ['mousedown', 'click'] as const) addEventListener(type, onPointer, { capture: true });
  addEventListener('keydown', onKey, { capture: true });
  addEventListener('input', onInput, { capture: true });
}
