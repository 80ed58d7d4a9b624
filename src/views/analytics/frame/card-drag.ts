/** Moves a card by dragging its handle. A placeholder shows where the card will be placed. */
import { html } from '../../../foundation/text/markup';
import { vibrate, createElementFromMarkup } from '../../../foundation/ui/elements';

/**
 * How close to the upper or lower edge the pointer must be for the page to scroll, in pixels. `bottom` is larger
 * because the tab bar covers the lower edge.
 */
const SCROLL_ZONE = { top: 70, bottom: 130 };

interface Pointer {
  x: number;
  y: number;
}

function getOffsetFromCenter(box: DOMRect, { x, y }: Pointer): Pointer {
  return { x: x - box.left - box.width / 2, y: y - box.top - box.height / 2 };
}

function movePlaceholder(
  placeholder: HTMLElement,
  otherCards: readonly Element[],
  pointer: Pointer,
  listWidth: number,
): void {
  const measured = otherCards.map((card) => {
    const box = card.getBoundingClientRect();
    const { x, y } = getOffsetFromCenter(box, pointer);
    const isBeside = Math.abs(y) < box.height / 2 && x < 0 && box.width < 0.8 * listWidth;
    return { card, distance: Math.hypot(0.6 * x, y), before: y < 0 || isBeside };
  });
  const nearest = measured.toSorted((a, b) => a.distance - b.distance)[0];
  if (!nearest) return;
  const { card, before } = nearest;
  if (before && card.previousElementSibling !== placeholder) card.before(placeholder);
  if (!before && card.nextElementSibling !== placeholder) card.after(placeholder);
}

function getScrollStep(scrollContainer: HTMLElement, y: number): number {
  const { top, bottom } = scrollContainer.getBoundingClientRect();
  if (y < top + SCROLL_ZONE.top) return -Math.ceil((top + SCROLL_ZONE.top - y) / 5);
  return Math.max(0, Math.ceil((y - bottom + SCROLL_ZONE.bottom) / 5));
}

interface CardDragOptions {
  card: HTMLElement;
  list: HTMLElement;
  scrollContainer: HTMLElement;
  onDrop(): void;
}

/** Starts dragging a card. Returns a function that cancels the drag. */
export function startCardDrag(
  startEvent: PointerEvent,
  { card, list, scrollContainer, onDrop }: CardDragOptions,
): () => void {
  const start = card.getBoundingClientRect();
  const grabOffset = { x: startEvent.clientX - start.left, y: startEvent.clientY - start.top };
  const otherCards = [...list.children].filter((child) => child !== card);
  const placeholder = createElementFromMarkup(
    html`<div class="an-gap ${card.classList.contains('wide') && 'wide'}" style="height:${start.height}px"></div>`,
  );
  const abortController = new AbortController();
  let pointer = { x: startEvent.clientX, y: startEvent.clientY };
  let frame = 0;

  /**
   * Moves the card to the pointer. The new position is calculated from the card's measured position, because some
   * browsers place fixed elements relative to the scroll container instead of the window.
   */
  function moveCard(): void {
    const { left, top } = card.getBoundingClientRect();
    card.style.left = `${(parseFloat(card.style.left) || 0) + pointer.x - grabOffset.x - left}px`;
    card.style.top = `${(parseFloat(card.style.top) || 0) + pointer.y - grabOffset.y - top}px`;
  }

  function updatePosition(): void {
    moveCard();
    movePlaceholder(placeholder, otherCards, pointer, list.clientWidth);
  }

  function scrollNearEdge(): void {
    const before = scrollContainer.scrollTop;
    scrollContainer.scrollTop += getScrollStep(scrollContainer, pointer.y);
    if (scrollContainer.scrollTop !== before) updatePosition();
    frame = requestAnimationFrame(scrollNearEdge);
  }

  function handlePointerMove(event: PointerEvent): void {
    if (event.pointerId !== startEvent.pointerId) return;
    event.preventDefault();
    pointer = { x: event.clientX, y: event.clientY };
    updatePosition();
  }

  function stop(): void {
    abortController.abort();
    cancelAnimationFrame(frame);
    placeholder.replaceWith(card);
    card.classList.remove('dragging');
    card.removeAttribute('style');
  }

  function handlePointerUp(event: PointerEvent): void {
    if (event.pointerId !== startEvent.pointerId) return;
    stop();
    vibrate();
    onDrop();
  }

  startEvent.preventDefault();
  card.before(placeholder);
  card.classList.add('dragging');
  card.style.width = `${start.width}px`;
  moveCard();
  vibrate();
  const { signal } = abortController;
  document.addEventListener('pointermove', handlePointerMove, { signal, passive: false });
  document.addEventListener('pointerup', handlePointerUp, { signal });
  document.addEventListener('pointercancel', handlePointerUp, { signal });
  frame = requestAnimationFrame(scrollNearEdge);
  return stop;
}
