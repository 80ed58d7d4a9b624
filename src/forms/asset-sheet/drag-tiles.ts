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

  function start(): void {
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

  function end(): void {
    if (!drag) return;
    const { tile, over, hold, started } = drag;
    drag = null;
    if (hold) clearTimeout(hold);
    if (started) endedAt = performance.now();
    tile.classList.remove('carried');
    tile.style.removeProperty('transform');
    over?.classList.remove('target');
    container.classList.remove('dragging');
  }

  function follow(carried: Drag, { clientX, clientY }: PointerEvent): void {
    carried.tile.style.transform = `translate(${clientX - carried.x}px, ${clientY - carried.y}px) scale(1.04)`;
    const under = document.elementFromPoint(clientX, clientY)?.closest<HTMLElement>(MOVABLE) ?? null;
    carried.over?.classList.remove('target');
    carried.over = under !== carried.tile && container.contains(under) ? under : null;
    carried.over?.classList.add('target');
  }

  container.addEventListener('pointerdown', ({ target, button, pointerId, pointerType, clientX, clientY }) => {
    const tile = (target as Element).closest<HTMLElement>(MOVABLE);
    if (!tile || button !== 0 || drag?.started) return;
    end();
    const hold = pointerType === 'touch' ? setTimeout(start, HOLD_MS) : null;
    drag = { tile, pointer: pointerId, x: clientX, y: clientY, hold, started: false, over: null };
  });
  container.addEventListener('pointermove', (event) => {
    if (drag?.pointer !== event.pointerId) return;
    if (!drag.started) {
      const moved = Math.hypot(event.clientX - drag.x, event.clientY - drag.y);
      // The mouse button may have been released outside the container.
      if (drag.hold ? moved > FINGER_SLOP : event.buttons === 0) end();
      else if (!drag.hold && moved >= MOUSE_SLOP) start();
    }
    if (drag?.started) follow(drag, event);
  });
  container.addEventListener('pointerup', ({ pointerId }) => {
    if (drag?.pointer !== pointerId) return;
    const [dragged, target] = [drag.tile.dataset['act'], drag.over?.dataset['act']];
    end();
    if (dragged && target && moveAssetAction(asset, dragged, target)) redraw();
  });
  container.addEventListener('pointercancel', ({ pointerId }) => {
    if (drag?.pointer === pointerId) end();
  });

  const whileCarrying = (event: Event): void => {
    if (drag?.started && event.cancelable) event.preventDefault();
  };
  container.addEventListener('touchmove', whileCarrying, { passive: false });
  container.addEventListener('contextmenu', whileCarrying);
  container.addEventListener('click', (event) => {
    if (performance.now() - endedAt < CLICK_MS) event.stopPropagation();
  });
}
