/** Moves a card by dragging its handle. A placeholder shows where the card will be placed. */
import { html } from '../../../foundation/text/markup';
import { haptic, el } from '../../../foundation/ui/elements';

/**
 * The distance from the edges at which the page starts to scroll, in pixels. The lower one is larger because the tab
 * bar covers that edge.
 */
const EDGE = { top: 70, bottom: 130 };

interface Pointer {
  x: number;
  y: number;
}

function fromCentre(box: DOMRect, { x, y }: Pointer): Pointer {
  return { x: x - box.left - box.width / 2, y: y - box.top - box.height / 2 };
}

function reposition(gap: HTMLElement, others: readonly Element[], pointer: Pointer, listWidth: number): void {
  const measured = others.map((card) => {
    const box = card.getBoundingClientRect();
    const { x, y } = fromCentre(box, pointer);
    const beside = Math.abs(y) < box.height / 2 && x < 0 && box.width < 0.8 * listWidth;
    return { card, distance: Math.hypot(0.6 * x, y), before: y < 0 || beside };
  });
  const nearest = measured.toSorted((a, b) => a.distance - b.distance)[0];
  if (!nearest) return;
  const { card, before } = nearest;
  if (before && card.previousElementSibling !== gap) card.before(gap);
  if (!before && card.nextElementSibling !== gap) card.after(gap);
}

function scrollStep(view: HTMLElement, y: number): number {
  const { top, bottom } = view.getBoundingClientRect();
  if (y < top + EDGE.top) return -Math.ceil((top + EDGE.top - y) / 5);
  return Math.max(0, Math.ceil((y - bottom + EDGE.bottom) / 5));
}

interface Drag {
  card: HTMLElement;
  list: HTMLElement;
  /** The element that scrolls. */
  view: HTMLElement;
  dropped(): void;
}

/** Starts dragging a card. Returns a function that cancels the drag. */
export function startDrag(press: PointerEvent, { card, list, view, dropped }: Drag): () => void {
  const start = card.getBoundingClientRect();
  const grip = { x: press.clientX - start.left, y: press.clientY - start.top };
  const others = [...list.children].filter((one) => one !== card);
  const gap = el(
    html`<div class="an-gap ${card.classList.contains('wide') && 'wide'}" style="height:${start.height}px"></div>`,
  );
  const life = new AbortController();
  let pointer = { x: press.clientX, y: press.clientY };
  let frame = 0;

  /**
   * Moves the card by the distance to its wanted position instead of setting that position, because some browsers place
   * fixed elements relative to the scroll container and not to the window.
   */
  function carry(): void {
    const { left, top } = card.getBoundingClientRect();
    card.style.left = `${(parseFloat(card.style.left) || 0) + pointer.x - grip.x - left}px`;
    card.style.top = `${(parseFloat(card.style.top) || 0) + pointer.y - grip.y - top}px`;
  }

  function follow(): void {
    carry();
    reposition(gap, others, pointer, list.clientWidth);
  }

  function scroll(): void {
    const before = view.scrollTop;
    view.scrollTop += scrollStep(view, pointer.y);
    if (view.scrollTop !== before) follow();
    frame = requestAnimationFrame(scroll);
  }

  function move(event: PointerEvent): void {
    if (event.pointerId !== press.pointerId) return;
    event.preventDefault();
    pointer = { x: event.clientX, y: event.clientY };
    follow();
  }

  function stop(): void {
    life.abort();
    cancelAnimationFrame(frame);
    gap.replaceWith(card);
    card.classList.remove('dragging');
    card.removeAttribute('style');
  }

  function release(event: PointerEvent): void {
    if (event.pointerId !== press.pointerId) return;
    stop();
    haptic();
    dropped();
  }

  press.preventDefault();
  card.before(gap);
  card.classList.add('dragging');
  card.style.width = `${start.width}px`;
  carry();
  haptic();
  const { signal } = life;
  document.addEventListener('pointermove', move, { signal, passive: false });
  document.addEventListener('pointerup', release, { signal });
  document.addEventListener('pointercancel', release, { signal });
  frame = requestAnimationFrame(scroll);
  return stop;
}
