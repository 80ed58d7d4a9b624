/**
 * Lets the user reorder the action buttons (tiles) of an asset's sheet by dragging one onto another. The event handlers
 * are on the container, because the tiles are replaced when their order changes.
 */
import type { Asset } from '../../diary/types';
import { moveAssetAction } from './tile-order';
import { vibrate } from '../../foundation/ui/elements';

/**
 * A touch must last this many milliseconds before the tile can be dragged. If the finger moves more than
 * `TOUCH_MOVE_LIMIT` pixels before that, the user is scrolling.
 */
const TOUCH_HOLD_MS = 380;
const TOUCH_MOVE_LIMIT = 8;
const MOUSE_DRAG_DISTANCE = 6;
/** After a drag the browser sends a click within this time. This click must not run the tile's action. */
const CLICK_AFTER_DRAG_MS = 50;
const MOVABLE_TILES = '[data-act]:not([data-act="move"])';

interface Drag {
  tile: HTMLElement;
  pointerId: number;
  x: number;
  y: number;
  holdTimer: ReturnType<typeof setTimeout> | null;
  hasStarted: boolean;
  targetTile: HTMLElement | null;
}

export function enableTileDragging(container: HTMLElement, asset: Asset, redraw: () => void): void {
  let drag: Drag | null = null;
  let endedAt = -Infinity;

  function startDrag(): void {
    if (!drag || !drag.tile.isConnected) return;
    drag.hasStarted = true;
    drag.tile.classList.add('carried');
    container.classList.add('dragging');
    try {
      drag.tile.setPointerCapture(drag.pointerId);
    } catch {
      // Without pointer capture the tile can only be dragged while the pointer is over the tiles.
    }
    vibrate();
  }

  function endDrag(): void {
    if (!drag) return;
    const { tile, targetTile: over, holdTimer, hasStarted: started } = drag;
    drag = null;
    if (holdTimer) clearTimeout(holdTimer);
    if (started) endedAt = performance.now();
    tile.classList.remove('carried');
    tile.style.removeProperty('transform');
    over?.classList.remove('target');
    container.classList.remove('dragging');
  }

  function moveTile(currentDrag: Drag, { clientX, clientY }: PointerEvent): void {
    currentDrag.tile.style.transform = `translate(${clientX - currentDrag.x}px, ${clientY - currentDrag.y}px) scale(1.04)`;
    const tileUnderPointer = document.elementFromPoint(clientX, clientY)?.closest<HTMLElement>(MOVABLE_TILES) ?? null;
    currentDrag.targetTile?.classList.remove('target');
    currentDrag.targetTile =
      tileUnderPointer !== currentDrag.tile && container.contains(tileUnderPointer) ? tileUnderPointer : null;
    currentDrag.targetTile?.classList.add('target');
  }

  container.addEventListener('pointerdown', ({ target, button, pointerId, pointerType, clientX, clientY }) => {
    // The click that follows a new press belongs to that press, however soon after the drag it comes.
    endedAt = -Infinity;
    const tile = (target as Element).closest<HTMLElement>(MOVABLE_TILES);
    if (!tile || button !== 0 || drag?.hasStarted) return;
    endDrag();
    const holdTimer = pointerType === 'touch' ? setTimeout(startDrag, TOUCH_HOLD_MS) : null;
    drag = {
      tile,
      pointerId,
      x: clientX,
      y: clientY,
      holdTimer,
      hasStarted: false,
      targetTile: null,
    };
  });
  container.addEventListener('pointermove', (event) => {
    if (drag?.pointerId !== event.pointerId) return;
    if (!drag.hasStarted) {
      const distance = Math.hypot(event.clientX - drag.x, event.clientY - drag.y);
      // If no mouse button is pressed any more, it was released outside the container.
      if (drag.holdTimer ? distance > TOUCH_MOVE_LIMIT : event.buttons === 0) endDrag();
      else if (!drag.holdTimer && distance >= MOUSE_DRAG_DISTANCE) startDrag();
    }
    if (drag?.hasStarted) moveTile(drag, event);
  });
  container.addEventListener('pointerup', ({ pointerId }) => {
    if (drag?.pointerId !== pointerId) return;
    const [draggedAction, target] = [drag.tile.dataset['act'], drag.targetTile?.dataset['act']];
    endDrag();
    if (draggedAction && target && moveAssetAction(asset, draggedAction, target)) redraw();
  });
  container.addEventListener('pointercancel', ({ pointerId }) => {
    if (drag?.pointerId === pointerId) endDrag();
  });

  const preventDuringDrag = (event: Event): void => {
    if (drag?.hasStarted && event.cancelable) event.preventDefault();
  };
  container.addEventListener('touchmove', preventDuringDrag, { passive: false });
  container.addEventListener('contextmenu', preventDuringDrag);
  container.addEventListener('click', (event) => {
    if (performance.now() - endedAt < CLICK_AFTER_DRAG_MS) event.stopPropagation();
  });
}
