/** Lets the user drag tiles to another place, with a finger or a mouse. */
import { app } from '../../app/app';
import { isOlderThan } from '../../foundation/time/age';
import { isInside, findDropPosition, type Point } from './drop-position';
import { $, $$, haptic } from '../../foundation/ui/elements';

const HOLD_MS = 300;
/** How many pixels a finger or a mouse may move before the movement counts. */
const FINGER_SLOP = 10;
const MOUSE_SLOP = 6;
/** Clicks within this time after a drag are ignored, because the browser sends one when the tile is released. */
const CLICK_MS = 400;
/** The distance from the edge at which the page scrolls, and how far it scrolls with each movement, in pixels. */
const EDGE = 40;
const SCROLL = 15;

export interface TileDrag {
  area: HTMLElement;
  tile: HTMLElement;
  /** The grid in which the tile is at the moment. */
  grid: HTMLElement;
  /** Where the press began, in pixels from the window's left edge. */
  x0: number;
  /** Where the press began, in pixels from the window's top edge. */
  y0: number;
  mouse: boolean;
  timer: ReturnType<typeof setTimeout>;
  /** Whether the tile was picked up. Until then it is only pressed. */
  on: boolean;
  moved: boolean;
  ghost: HTMLElement | null;
}

export interface TileDragCallbacks {
  /** Called when the tiles are in a new order. */
  placed(): void;
  /** Called when the tiles must return to their previous order. */
  cancelled(): void;
}

let drag: TileDrag | null = null;
let endedAt = 0;
let answers: TileDragCallbacks | null = null;

/** Returns the tile that is pressed or dragged now. */
export function held(): TileDrag | null {
  return drag;
}

/** Whether a drag has just ended. A click at this moment belongs to the drag and must be ignored. */
export function wasJustDragged(): boolean {
  return !isOlderThan(endedAt, CLICK_MS);
}

function pickUp(): void {
  if (!drag || drag.on) return;
  const { tile, grid } = drag;
  clearTimeout(drag.timer);
  // The finger moves the tile from now on, so the app's swipe gesture is cancelled.
  app.swipeReset();
  haptic();
  const { left, top, width, height } = tile.getBoundingClientRect();
  const ghost = tile.cloneNode(true) as HTMLElement;
  delete ghost.dataset['action'];
  ghost.classList.add('ghost');
  ghost.ariaHidden = 'true';
  Object.assign(ghost.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` });
  document.body.append(ghost);
  grid.classList.add('dragging');
  tile.classList.add('held');
  Object.assign(drag, { on: true, ghost });
}

function forget(): TileDrag | null {
  const ended = drag;
  drag = null;
  if (!ended) return null;
  clearTimeout(ended.timer);
  ended.ghost?.remove();
  ended.tile.classList.remove('held');
  for (const marked of $$('.dragging, .drop', ended.area)) marked.classList.remove('dragging', 'drop');
  return ended;
}

export function cancelDrag(): void {
  if (!forget()?.moved) return;
  endedAt = Date.now();
  answers?.cancelled();
}

function release(event: Event): void {
  const ended = forget();
  if (!ended?.on || !ended.moved) return;
  event.preventDefault();
  endedAt = Date.now();
  answers?.placed();
}

function scrollNearEdge(area: HTMLElement, y: number): void {
  for (let at = area.parentElement; at && at !== document.body; at = at.parentElement) {
    if (at.scrollHeight <= at.clientHeight + 2 || !/auto|scroll/.test(getComputedStyle(at).overflowY)) continue;
    const { top, bottom } = at.getBoundingClientRect();
    if (y > bottom - EDGE) at.scrollTop += SCROLL;
    else if (y < top + EDGE) at.scrollTop -= SCROLL;
    return;
  }
}

function carry(carried: TileDrag, pointer: Point): void {
  const { area, tile, ghost, x0, y0 } = carried;
  if (ghost) ghost.style.transform = `translate(${pointer.x - x0}px, ${pointer.y - y0}px) scale(1.04)`;
  const under = document.elementFromPoint(pointer.x, pointer.y)?.closest<HTMLElement>('.op-group');
  const section = under && area.contains(under) ? under : null;
  if (!section) return;
  for (const other of $$('.op-group', area)) other.classList.toggle('drop', other === section);
  const grid = $('.op-actions', section);
  if (!grid || (tile.parentElement === grid && isInside(pointer, tile.getBoundingClientRect()))) return;
  const others = [...grid.querySelectorAll<HTMLElement>('[data-action]')].filter((other) => other !== tile);
  const place = findDropPosition(
    pointer,
    others.map((other) => other.getBoundingClientRect()),
  );
  const beside = place && others[place.tile];
  if (!beside) grid.append(tile);
  else if (place.after) beside.after(tile);
  else beside.before(tile);
  grid.classList.add('dragging');
  carried.grid = grid;
  scrollNearEdge(area, pointer.y);
}

function move(event: Event, pointer: Point): void {
  if (!drag) return;
  const { x0, y0, mouse } = drag;
  const way = Math.hypot(pointer.x - x0, pointer.y - y0);
  if (!drag.on) {
    if (way <= (mouse ? MOUSE_SLOP : FINGER_SLOP)) return;
    if (!mouse) {
      forget();
      return;
    }
    pickUp();
  }
  event.preventDefault();
  drag.moved ||= way > (mouse ? MOUSE_SLOP : FINGER_SLOP);
  if (!drag.moved) return;
  event.stopPropagation();
  carry(drag, pointer);
}

function press(area: HTMLElement, target: EventTarget | null, { x, y }: Point, mouse: boolean): void {
  if (drag && (!drag.tile.isConnected || drag.area !== area)) cancelDrag();
  const tile = target instanceof Element ? target.closest<HTMLElement>('[data-action]') : null;
  const grid = tile?.closest<HTMLElement>('.op-actions');
  if (drag || !tile || !grid) return;
  drag = {
    area,
    tile,
    grid,
    x0: x,
    y0: y,
    mouse,
    timer: setTimeout(pickUp, HOLD_MS),
    on: false,
    moved: false,
    ghost: null,
  };
}

function finger({ touches }: TouchEvent): Point | null {
  const [touch] = touches;
  return touch && touches.length === 1 ? { x: touch.clientX, y: touch.clientY } : null;
}

let watching = false;

/**
 * Listens to the whole window, because a mouse may leave the tiles while its button is pressed. The listeners are added
 * only once.
 */
function watchWindow(): void {
  if (watching) return;
  watching = true;
  addEventListener('mousemove', (event) => {
    if (drag?.mouse) move(event, { x: event.clientX, y: event.clientY });
  });
  addEventListener('mouseup', (event) => {
    if (drag?.mouse) release(event);
  });
  addEventListener('blur', cancelDrag);
  addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape' || !drag) return;
      event.preventDefault();
      event.stopPropagation();
      cancelDrag();
    },
    true,
  );
}

/** Lets the user drag the tiles of an area. */
export function dragTiles(area: HTMLElement, told: TileDragCallbacks): void {
  answers = told;
  watchWindow();
  area.addEventListener('mousedown', (event) => {
    if (event.button === 0) press(area, event.target, { x: event.clientX, y: event.clientY }, true);
  });
  area.addEventListener(
    'touchstart',
    (event) => {
      const point = finger(event);
      if (point) press(area, event.target, point, false);
    },
    { passive: true },
  );
  area.addEventListener(
    'touchmove',
    (event) => {
      const point = finger(event);
      if (point && drag && !drag.mouse) move(event, point);
    },
    { passive: false },
  );
  area.addEventListener('touchend', release);
  area.addEventListener('touchcancel', cancelDrag);
  area.addEventListener('contextmenu', (event) => {
    if (drag) event.preventDefault();
  });
}
