/** Lets the user drag tiles to another place, with a finger or a mouse. */
import { app } from '../../app/app';
import { isOlderThan } from '../../foundation/time/age';
import { isPointInside, findTileDropPosition, type Point } from './drop-position';
import { $, $$, vibrate } from '../../foundation/ui/elements';

const LONG_PRESS_MS = 300;
/**
 * How many pixels a finger may move while it presses a tile. If it moves further before the tile is picked up, the user
 * is scrolling, and no drag begins.
 */
const TOUCH_TOLERANCE = 10;
/** How many pixels the mouse may move before a press on a tile becomes a drag. */
const MOUSE_TOLERANCE = 6;
/** The time after a drag in which clicks are ignored, because the browser sends a click when the tile is released. */
const CLICK_SUPPRESSION_MS = 400;
/** How close to the page's upper or lower edge the pointer must be for the page to scroll during a drag, in pixels. */
const SCROLL_ZONE = 40;
/** How far the page scrolls each time the pointer moves near its upper or lower edge during a drag, in pixels. */
const SCROLL_STEP = 15;

export interface TileDrag {
  area: HTMLElement;
  tile: HTMLElement;
  /**
   * The grid of tiles that contains the dragged tile at the moment. It changes when the tile is dragged to another
   * group.
   */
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
  /** Called after the user has dropped a tile. The tiles are already in their new order. */
  onDropped(): void;
  /** Called after a drag was cancelled. The callback must restore the previous order of the tiles. */
  onCancelled(): void;
}

let currentDrag: TileDrag | null = null;
let dragEndedAt = 0;
let dragCallbacks: TileDragCallbacks | null = null;

/** Returns the current press or drag of a tile, or null if no tile is pressed. */
export function getCurrentTileDrag(): TileDrag | null {
  return currentDrag;
}

/** Whether a drag has just ended. A click at this moment belongs to the drag and must be ignored. */
export function hasTileDragJustEnded(): boolean {
  return !isOlderThan(dragEndedAt, CLICK_SUPPRESSION_MS);
}

function pickUpTile(): void {
  if (!currentDrag || currentDrag.on) return;
  const { tile, grid } = currentDrag;
  clearTimeout(currentDrag.timer);
  // The finger moves the tile from now on, so the app's swipe gesture is cancelled.
  app.swipeReset();
  vibrate();
  const { left, top, width, height } = tile.getBoundingClientRect();
  const ghost = tile.cloneNode(true) as HTMLElement;
  delete ghost.dataset['action'];
  ghost.classList.add('ghost');
  ghost.ariaHidden = 'true';
  Object.assign(ghost.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` });
  document.body.append(ghost);
  grid.classList.add('dragging');
  tile.classList.add('held');
  Object.assign(currentDrag, { on: true, ghost });
}

function endDrag(): TileDrag | null {
  const endedDrag = currentDrag;
  currentDrag = null;
  if (!endedDrag) return null;
  clearTimeout(endedDrag.timer);
  endedDrag.ghost?.remove();
  endedDrag.tile.classList.remove('held');
  for (const element of $$('.dragging, .drop', endedDrag.area)) element.classList.remove('dragging', 'drop');
  return endedDrag;
}

export function cancelTileDrag(): void {
  if (!endDrag()?.moved) return;
  dragEndedAt = Date.now();
  dragCallbacks?.onCancelled();
}

function dropTile(event: Event): void {
  const endedDrag = endDrag();
  if (!endedDrag?.on || !endedDrag.moved) return;
  event.preventDefault();
  dragEndedAt = Date.now();
  dragCallbacks?.onDropped();
}

function scrollNearEdge(area: HTMLElement, y: number): void {
  for (
    let scrollParent = area.parentElement;
    scrollParent && scrollParent !== document.body;
    scrollParent = scrollParent.parentElement
  ) {
    if (
      scrollParent.scrollHeight <= scrollParent.clientHeight + 2 ||
      !/auto|scroll/.test(getComputedStyle(scrollParent).overflowY)
    )
      continue;
    const { top, bottom } = scrollParent.getBoundingClientRect();
    if (y > bottom - SCROLL_ZONE) scrollParent.scrollTop += SCROLL_STEP;
    else if (y < top + SCROLL_ZONE) scrollParent.scrollTop -= SCROLL_STEP;
    return;
  }
}

function moveTile(drag: TileDrag, pointer: Point): void {
  const { area, tile, ghost, x0, y0 } = drag;
  if (ghost) ghost.style.transform = `translate(${pointer.x - x0}px, ${pointer.y - y0}px) scale(1.04)`;
  const groupUnderPointer = document.elementFromPoint(pointer.x, pointer.y)?.closest<HTMLElement>('.op-group');
  const section = groupUnderPointer && area.contains(groupUnderPointer) ? groupUnderPointer : null;
  if (!section) return;
  for (const other of $$('.op-group', area)) other.classList.toggle('drop', other === section);
  const grid = $('.op-actions', section);
  if (!grid || (tile.parentElement === grid && isPointInside(pointer, tile.getBoundingClientRect()))) return;
  const otherTiles = [...grid.querySelectorAll<HTMLElement>('[data-action]')].filter((other) => other !== tile);
  const dropPosition = findTileDropPosition(
    pointer,
    otherTiles.map((other) => other.getBoundingClientRect()),
  );
  const neighbor = dropPosition && otherTiles[dropPosition.tile];
  if (!neighbor) grid.append(tile);
  else if (dropPosition.after) neighbor.after(tile);
  else neighbor.before(tile);
  grid.classList.add('dragging');
  drag.grid = grid;
  scrollNearEdge(area, pointer.y);
}

function handleMove(event: Event, pointer: Point): void {
  if (!currentDrag) return;
  const { x0, y0, mouse } = currentDrag;
  const distance = Math.hypot(pointer.x - x0, pointer.y - y0);
  if (!currentDrag.on) {
    if (distance <= (mouse ? MOUSE_TOLERANCE : TOUCH_TOLERANCE)) return;
    if (!mouse) {
      endDrag();
      return;
    }
    pickUpTile();
  }
  event.preventDefault();
  currentDrag.moved ||= distance > (mouse ? MOUSE_TOLERANCE : TOUCH_TOLERANCE);
  if (!currentDrag.moved) return;
  event.stopPropagation();
  moveTile(currentDrag, pointer);
}

function startPress(area: HTMLElement, target: EventTarget | null, { x, y }: Point, isMouse: boolean): void {
  if (currentDrag && (!currentDrag.tile.isConnected || currentDrag.area !== area)) cancelTileDrag();
  const tile = target instanceof Element ? target.closest<HTMLElement>('[data-action]') : null;
  const grid = tile?.closest<HTMLElement>('.op-actions');
  if (currentDrag || !tile || !grid) return;
  currentDrag = {
    area,
    tile,
    grid,
    x0: x,
    y0: y,
    mouse: isMouse,
    timer: setTimeout(pickUpTile, LONG_PRESS_MS),
    on: false,
    moved: false,
    ghost: null,
  };
}

function getSingleTouch({ touches }: TouchEvent): Point | null {
  const [touch] = touches;
  return touch && touches.length === 1 ? { x: touch.clientX, y: touch.clientY } : null;
}

let isWatchingWindow = false;

/**
 * Adds the listeners that move and drop a tile with the mouse, and those that cancel a drag when the user presses
 * Escape or leaves the window. Does nothing if they were added before. They listen to the whole window, because the
 * mouse may leave the tiles during a drag.
 */
function watchWindow(): void {
  if (isWatchingWindow) return;
  isWatchingWindow = true;
  addEventListener('mousemove', (event) => {
    if (currentDrag?.mouse) handleMove(event, { x: event.clientX, y: event.clientY });
  });
  addEventListener('mouseup', (event) => {
    if (currentDrag?.mouse) dropTile(event);
  });
  // The click that follows a new press belongs to that press, however soon after the drag it comes.
  addEventListener('pointerdown', () => (dragEndedAt = 0), { capture: true });
  addEventListener('blur', cancelTileDrag);
  addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape' || !currentDrag) return;
      event.preventDefault();
      event.stopPropagation();
      cancelTileDrag();
    },
    true,
  );
}

export function enableTileDrag(area: HTMLElement, callbacks: TileDragCallbacks): void {
  dragCallbacks = callbacks;
  watchWindow();
  area.addEventListener('mousedown', (event) => {
    if (event.button === 0) startPress(area, event.target, { x: event.clientX, y: event.clientY }, true);
  });
  area.addEventListener(
    'touchstart',
    (event) => {
      const point = getSingleTouch(event);
      if (point) startPress(area, event.target, point, false);
    },
    { passive: true },
  );
  area.addEventListener(
    'touchmove',
    (event) => {
      const point = getSingleTouch(event);
      if (point && currentDrag && !currentDrag.mouse) handleMove(event, point);
    },
    { passive: false },
  );
  area.addEventListener('touchend', dropTile);
  area.addEventListener('touchcancel', cancelTileDrag);
  area.addEventListener('contextmenu', (event) => {
    if (currentDrag) event.preventDefault();
  });
}
