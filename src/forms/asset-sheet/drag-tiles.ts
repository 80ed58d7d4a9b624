/**
 * Lets the user reorder the action tiles by dragging one onto another. The event handlers are on the container, because
 * its tiles may be replaced.
 */
import type { Asset } from '../../diary/types';
import { moveAssetAction } from './tile-order';
import { haptic } from '../../foundation/ui/elements';

/** A touch must last this long before the tile can be dragged. A finger that moves farther before that is scrolling. */
const HOLD_MS = 380;
const FINGER_SLOP = 8;
const MOUSE_SLOP = 6;
/** The browser sends a click within this time after the tile is released, which must not run the tile's action. */
const CLICK_MS = 50;
const MOVABLE = '[data-act]:not([data-act="move"])';

interface Drag {
  tile: HTMLElement;
  pointer: number;
  x: number;
  y: number;
  hold: ReturnType<typeof setTimeout> | null;
  started: boolean;
  over: HTMLElement | null;
}

export function dragTiles(container: HTMLElement, asset: Asset, redraw: () => void): void {
  let drag: Drag | null = null;
  let endedAt = -Infinity;

  function startDrag(): void {
    if (!drag || !drag.tile.isConnected) return;
    drag.started = true;
    drag.tile.classList.add('carried');
    container.classList.add('dragging');
    try {
      drag.tile.setPointerCapture(drag.pointer);
    } catch {
      // Without pointer capture the tile can only be dragged while the pointer is over the tiles.
    }
    haptic();
  }

  function endDrag(): void {
    if (!drag) return;
    const { tile, over, hold: holdTimer, started } = drag;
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
    const tileUnderPointer = document.elementFromPoint(clientX, clientY)?.closest<HTMLElement>(MOVABLE) ?? null;
    currentDrag.over?.classList.remove('target');
    currentDrag.over =
      tileUnderPointer !== currentDrag.tile && container.contains(tileUnderPointer) ? tileUnderPointer : null;
    currentDrag.over?.classList.add('target');
  }

  container.addEventListener('pointerdown', ({ target, button, pointerId, pointerType, clientX, clientY }) => {
    const tile = (target as Element).closest<HTMLElement>(MOVABLE);
    if (!tile || button !== 0 || drag?.started) return;
    endDrag();
    const holdTimer = pointerType === 'touch' ? setTimeout(startDrag, HOLD_MS) : null;
    drag = { tile, pointer: pointerId, x: clientX, y: clientY, hold: holdTimer, started: false, over: null };
  });
  container.addEventListener('pointermove', (event) => {
    if (drag?.pointer !== event.pointerId) return;
    if (!drag.started) {
      const distance = Math.hypot(event.clientX - drag.x, event.clientY - drag.y);
      // The mouse button may have been released outside the container.
      if (drag.hold ? distance > FINGER_SLOP : event.buttons === 0) endDrag();
      else if (!drag.hold && distance >= MOUSE_SLOP) startDrag();
    }
    if (drag?.started) moveTile(drag, event);
  });
  container.addEventListener('pointerup', ({ pointerId }) => {
    if (drag?.pointer !== pointerId) return;
    const [draggedAction, target] = [drag.tile.dataset['act'], drag.over?.dataset['act']];
    endDrag();
    if (draggedAction && target && moveAssetAction(asset, draggedAction, target)) redraw();
  });
  container.addEventListener('pointercancel', ({ pointerId }) => {
    if (drag?.pointer === pointerId) endDrag();
  });

  const preventDuringDrag = (event: Event): void => {
    if (drag?.started && event.cancelable) event.preventDefault();
  };
  container.addEventListener('touchmove', preventDuringDrag, { passive: false });
  container.addEventListener('contextmenu', preventDuringDrag);
  container.addEventListener('click', (event) => {
    if (performance.now() - endedAt < CLICK_MS) event.stopPropagation();
  });
}
