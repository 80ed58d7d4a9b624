/**
 * A virtual list of posts. Posts that were added together form a batch in an element of its own. Batches far outside
 * the window are emptied but keep their height. When something above the post that the user reads changes, the scroll
 * position is corrected so that this post stays in place.
 */
import { setInnerHtml, html } from '../../foundation/text/markup';
import { runInTimeSlices, type SliceableWork } from '../../foundation/time/time-slicing';
import { ignoreFailure } from '../../foundation/time/waiting';
import { $, createElementFromMarkup } from '../../foundation/ui/elements';
import { updateRelativeTime } from '../cards/author';
import { renderPost } from '../cards/card';
import { measureCards } from '../cards/measure-cards';
import type { Post } from '../cards/post-registry';

interface PostBatch {
  posts: readonly Post[];
  element: HTMLElement;
  isDrawn: boolean;
  height: number;
}

/** Posts are rendered up to this distance above and below the visible part of the list, in pixels. */
const RENDER_MARGIN = 6000;
/** Where in the window the user is assumed to read, as a fraction of its height from the top. */
const READING_POSITION = 0.3;
/** Up to this scroll position the list counts as being at its top, in pixels. */
const TOP_TOLERANCE = 4;

function findCard({ element }: PostBatch, id: string): HTMLElement | null {
  return $(`[data-vpost="${CSS.escape(id)}"]`, element);
}

function focusCard(card: HTMLElement): void {
  card.tabIndex = -1;
  card.focus({ preventScroll: true });
}

export class VirtualPostList {
  readonly element = createElementFromMarkup(html`<div></div>`);
  private batches: PostBatch[] = [];
  private scroller: HTMLElement | null = null;
  private attachment = new AbortController();
  /**
   * The post at the reading position, and which part of its height is above that position. Null at the top of the list.
   */
  private readingPlace: { id: string; part: number } | null = null;
  /** The width and font with which the heights of the batches were measured. Empty before the first measurement. */
  private layoutKey = '';

  get isScrolled(): boolean {
    return this.readingPlace !== null;
  }

  setPosts(posts: readonly Post[]): void {
    this.batches = [];
    this.element.replaceChildren();
    this.add(posts, 'last');
  }

  add(posts: readonly Post[], place: 'first' | 'last'): void {
    if (posts.length === 0) return;
    const batch: PostBatch = {
      posts,
      element: createElementFromMarkup(html`<div class="v-batch"></div>`),
      isDrawn: false,
      height: 0,
    };
    this.batches = place === 'first' ? [batch, ...this.batches] : [...this.batches, batch];
    if (place === 'first') this.element.prepend(batch.element);
    else this.element.append(batch.element);
    // The batch is rendered even if it is outside the window, because its height is needed.
    this.drawBatch(batch);
    if (place === 'first') this.restorePosition();
    else this.handleScroll();
  }

  remove(id: string): void {
    const batch = this.batches.find(({ posts }) => posts.some((post) => post.id === id));
    if (!batch) return;
    batch.posts = batch.posts.filter((post) => post.id !== id);
    const card = findCard(batch, id);
    const next = card?.nextElementSibling ?? batch.element.nextElementSibling?.firstElementChild;
    const hadFocus = card?.contains(document.activeElement);
    card?.remove();
    if (hadFocus && next instanceof HTMLElement) focusCard(next);
    this.restorePosition();
  }

  /** Draws a post again. Not needed for reactions and the number of replies, which are updated in place. */
  redrawPost(post: Post): void {
    for (const batch of this.batches) findCard(batch, post.id)?.replaceWith(createElementFromMarkup(renderPost(post)));
  }

  focusPost(id: string): void {
    const card = this.batches.map((batch) => findCard(batch, id)).find(Boolean);
    if (card) focusCard(card);
  }

  /** Called when the list is placed on the page; `scroller` is the element that scrolls the list. */
  attachTo(scroller: HTMLElement): void {
    this.attachment.abort();
    this.attachment = new AbortController();
    this.scroller = scroller;
    this.updateAges();
    const sizes = new ResizeObserver(() =>
      this.layoutKey === this.getLayoutKey() ? this.handleScroll() : this.restorePosition(),
    );
    sizes.observe(scroller);
    this.attachment.signal.addEventListener('abort', () => sizes.disconnect());
    scroller.addEventListener('scroll', () => this.handleScroll(), { passive: true, signal: this.attachment.signal });
    // The microtask runs after the page has set its own scroll position.
    queueMicrotask(() => this.restorePosition());
  }

  updateAges(): void {
    for (const batch of this.batches)
      for (const post of batch.posts) updateRelativeTime(findCard(batch, post.id), post.at);
  }

  /**
   * Removes the rendered posts when the list is taken off the page. Their data, their heights and the reading position
   * are kept.
   */
  detach(): void {
    this.attachment.abort();
    this.scroller = null;
    for (const batch of this.batches) this.emptyBatch(batch);
  }

  private drawBatch(batch: PostBatch): void {
    if (batch.isDrawn) return;
    batch.isDrawn = true;
    setInnerHtml(batch.element, html`${batch.posts.map((post) => renderPost(post))}`);
    batch.element.style.height = '';
    measureCards(batch.element);
  }

  private emptyBatch(batch: PostBatch): void {
    batch.isDrawn = false;
    batch.element.style.height = `${batch.height}px`;
    batch.element.replaceChildren();
  }

  /**
   * Scrolls back to the post that the user was reading, for example after posts were added above it or the list is
   * shown again.
   */
  private restorePosition(): void {
    this.scrollToReadingPlace();
    // The batches that were just rendered may have another height than before, so the position is corrected again.
    if (this.updateDrawnBatches()) this.scrollToReadingPlace();
    this.handleScroll();
    const now = this.getLayoutKey();
    if (!this.scroller?.clientHeight || now === this.layoutKey) return;
    const first = this.layoutKey === '';
    this.layoutKey = now;
    if (!first) ignoreFailure(runInTimeSlices(this.remeasureBatches(now)));
  }

  private getLayoutKey(): string {
    const { fontSize, fontFamily } = getComputedStyle(this.element);
    return [this.element.clientWidth, fontSize, fontFamily].join(' ');
  }

  /**
   * Measures all batches again after a change of the width or font, so that the scroll bar shows the right length and
   * position.
   */
  private *remeasureBatches(measure: string): SliceableWork<void> {
    for (const batch of this.batches) {
      if (!this.scroller || this.layoutKey !== measure) return;
      if (batch.isDrawn) measureCards(batch.element);
      else {
        this.drawBatch(batch);
        batch.height = batch.element.getBoundingClientRect().height;
        this.emptyBatch(batch);
      }
      this.scrollToReadingPlace();
      yield;
    }
  }

  private scrollToReadingPlace(): void {
    const { readingPlace: place, scroller } = this;
    const batch = place && this.batches.find(({ posts }) => posts.some(({ id }) => id === place.id));
    if (!batch || !scroller?.clientHeight) return;
    this.drawBatch(batch);
    const card = findCard(batch, place.id)?.getBoundingClientRect();
    const window = scroller.getBoundingClientRect();
    const offset = card ? card.top + card.height * place.part - window.top - window.height * READING_POSITION : 0;
    // A correction by less than a pixel would only stop the user's scrolling.
    if (Math.abs(offset) >= 1) scroller.scrollTop += offset;
  }

  /**
   * Renders the batches near the window and empties the others, except one that contains the focus. Returns whether a
   * batch was rendered.
   */
  private updateDrawnBatches(): boolean {
    const { top, bottom, height } = this.scroller?.getBoundingClientRect() ?? new DOMRect();
    if (height === 0) return false;
    const missing: PostBatch[] = [];
    const far: PostBatch[] = [];
    for (const batch of this.batches) {
      const at = batch.element.getBoundingClientRect();
      if (batch.isDrawn) batch.height = at.height;
      const near = at.bottom > top - RENDER_MARGIN && at.top < bottom + RENDER_MARGIN;
      if (near && !batch.isDrawn) missing.push(batch);
      if (!near && batch.isDrawn && !batch.element.contains(document.activeElement)) far.push(batch);
    }
    for (const batch of far) this.emptyBatch(batch);
    for (const batch of missing) this.drawBatch(batch);
    return missing.length > 0;
  }

  private handleScroll(): void {
    this.updateDrawnBatches();
    const { scroller } = this;
    if (!scroller?.clientHeight) return;
    const { top, height } = scroller.getBoundingClientRect();
    const readingY = top + height * READING_POSITION;
    const under = (element: Element): boolean => {
      const at = element.getBoundingClientRect();
      return at.top <= readingY && at.bottom > readingY;
    };
    const batch = scroller.scrollTop > TOP_TOLERANCE && this.batches.find(({ element }) => under(element));
    const card = batch && [...batch.element.children].find(under);
    if (!card) {
      if (scroller.scrollTop <= TOP_TOLERANCE) this.readingPlace = null;
      return;
    }
    const at = card.getBoundingClientRect();
    this.readingPlace = { id: (card as HTMLElement).dataset['vpost'] ?? '', part: (readingY - at.top) / at.height };
  }
}
