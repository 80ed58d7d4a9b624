/**
 * A virtual list of posts. Each loaded page is a batch in an element of its own. Only batches near the window are
 * rendered; the others keep their height. When something above the post that the user reads changes, the scroll
 * position is corrected so that this post stays in place.
 */
import { setInnerHtml, html } from '../../foundation/text/markup';
import { runInTimeSlices, type SliceableWork } from '../../foundation/time/time-slicing';
import { ignoreFailure } from '../../foundation/time/waiting';
import { $, el } from '../../foundation/ui/elements';
import { updateAgeText } from '../cards/author';
import { postHtml } from '../cards/card';
import type { Post } from '../cards/post-registry';

interface Box {
  posts: readonly Post[];
  element: HTMLElement;
  drawn: boolean;
  height: number;
}

/** How far outside the window batches are rendered, in pixels. */
const AHEAD = 6000;
/** Where in the window the user is assumed to read, as a fraction of its height from the top. */
const EYE = 0.3;
/** Up to this scroll position the list counts as being at its top, in pixels. */
const AT_TOP = 4;

function cardIn({ element }: Box, id: string): HTMLElement | null {
  return $(`[data-vpost="${CSS.escape(id)}"]`, element);
}

function focusCard(card: HTMLElement): void {
  card.tabIndex = -1;
  card.focus({ preventScroll: true });
}

/**
 * Renders all cards for two frames, so that the browser remembers their heights for when they are outside the window.
 */
function showWhole({ element }: Box): void {
  element.classList.add('v-new');
  requestAnimationFrame(() => requestAnimationFrame(() => element.classList.remove('v-new')));
}

export class VirtualPostList {
  readonly element = el(html`<div></div>`);
  private boxes: Box[] = [];
  private scroller: HTMLElement | null = null;
  private stand = new AbortController();
  /**
   * The post at the reading position, and which part of its height is above that position. Null at the top of the list.
   */
  private place: { id: string; part: number } | null = null;
  /** The width and font with which the heights of the batches were measured. */
  private measure = '';

  get isScrolled(): boolean {
    return this.place !== null;
  }

  set(posts: readonly Post[]): void {
    this.boxes = [];
    this.element.replaceChildren();
    this.add(posts, 'last');
  }

  add(posts: readonly Post[], place: 'first' | 'last'): void {
    if (posts.length === 0) return;
    const batch: Box = { posts, element: el(html`<div class="v-batch"></div>`), drawn: false, height: 0 };
    this.boxes = place === 'first' ? [batch, ...this.boxes] : [...this.boxes, batch];
    if (place === 'first') this.element.prepend(batch.element);
    else this.element.append(batch.element);
    // Rendered even outside the window, because the height of the batch is needed.
    this.draw(batch);
    if (place === 'first') this.settle();
    else this.look();
  }

  remove(id: string): void {
    const batch = this.boxes.find(({ posts }) => posts.some((post) => post.id === id));
    if (!batch) return;
    batch.posts = batch.posts.filter((post) => post.id !== id);
    const card = cardIn(batch, id);
    const next = card?.nextElementSibling ?? batch.element.nextElementSibling?.firstElementChild;
    const hadFocus = card?.contains(document.activeElement);
    card?.remove();
    if (hadFocus && next instanceof HTMLElement) focusCard(next);
    this.settle();
  }

  /** Draws a post again. Not needed for reactions and the number of replies, which are updated in place. */
  redraw(post: Post): void {
    for (const batch of this.boxes) cardIn(batch, post.id)?.replaceWith(el(postHtml(post)));
  }

  focus(id: string): void {
    const card = this.boxes.map((batch) => cardIn(batch, id)).find(Boolean);
    if (card) focusCard(card);
  }

  /** Called when the list is placed on the page; `scroller` is the element that scrolls the list. */
  attachTo(scroller: HTMLElement): void {
    this.stand.abort();
    this.stand = new AbortController();
    this.scroller = scroller;
    this.renewAges();
    const sizes = new ResizeObserver(() => (this.measure === this.measureNow() ? this.look() : this.settle()));
    sizes.observe(scroller);
    this.stand.signal.addEventListener('abort', () => sizes.disconnect());
    scroller.addEventListener('scroll', () => this.look(), { passive: true, signal: this.stand.signal });
    // Waits until the page has set its own scroll position.
    queueMicrotask(() => this.settle());
  }

  renewAges(): void {
    for (const batch of this.boxes) for (const post of batch.posts) updateAgeText(cardIn(batch, post.id), post.at);
  }

  /** Called when the list is taken off the page. Only the posts and their heights are kept. */
  rest(): void {
    this.stand.abort();
    this.scroller = null;
    for (const batch of this.boxes) this.empty(batch);
  }

  private draw(batch: Box): void {
    if (batch.drawn) return;
    batch.drawn = true;
    setInnerHtml(batch.element, html`${batch.posts.map((post) => postHtml(post))}`);
    batch.element.style.height = '';
    showWhole(batch);
  }

  private empty(batch: Box): void {
    batch.drawn = false;
    batch.element.style.height = `${batch.height}px`;
    batch.element.replaceChildren();
  }

  /** Scrolls back to the post that the user was reading, after the list has changed. */
  private settle(): void {
    this.findPlace();
    // Batches rendered just now may have another height than before.
    if (this.fill()) this.findPlace();
    this.look();
    const now = this.measureNow();
    if (!this.scroller?.clientHeight || now === this.measure) return;
    const first = this.measure === '';
    this.measure = now;
    if (!first) ignoreFailure(runInTimeSlices(this.measureAnew(now)));
  }

  private measureNow(): string {
    const { fontSize, fontFamily } = getComputedStyle(this.element);
    return [this.element.clientWidth, fontSize, fontFamily].join(' ');
  }

  /** Measures all batches again after a change of the width or font, so that the scroll bar is right. */
  private *measureAnew(measure: string): SliceableWork<void> {
    for (const batch of this.boxes) {
      if (!this.scroller || this.measure !== measure) return;
      if (batch.drawn) showWhole(batch);
      else {
        this.draw(batch);
        batch.height = batch.element.getBoundingClientRect().height;
        this.empty(batch);
      }
      this.findPlace();
      yield;
    }
  }

  private findPlace(): void {
    const { place, scroller } = this;
    const batch = place && this.boxes.find(({ posts }) => posts.some(({ id }) => id === place.id));
    if (!batch || !scroller?.clientHeight) return;
    this.draw(batch);
    const card = cardIn(batch, place.id)?.getBoundingClientRect();
    const window = scroller.getBoundingClientRect();
    const offset = card ? card.top + card.height * place.part - window.top - window.height * EYE : 0;
    // A correction by less than a pixel would only stop the user's scrolling.
    if (Math.abs(offset) >= 1) scroller.scrollTop += offset;
  }

  /** Renders the batches near the window and empties the others. Returns whether a batch was rendered. */
  private fill(): boolean {
    const { top, bottom, height } = this.scroller?.getBoundingClientRect() ?? new DOMRect();
    if (height === 0) return false;
    const missing: Box[] = [];
    const far: Box[] = [];
    for (const batch of this.boxes) {
      const at = batch.element.getBoundingClientRect();
      if (batch.drawn) batch.height = at.height;
      const near = at.bottom > top - AHEAD && at.top < bottom + AHEAD;
      if (near && !batch.drawn) missing.push(batch);
      if (!near && batch.drawn && !batch.element.contains(document.activeElement)) far.push(batch);
    }
    for (const batch of far) this.empty(batch);
    for (const batch of missing) this.draw(batch);
    return missing.length > 0;
  }

  private look(): void {
    this.fill();
    const { scroller } = this;
    if (!scroller?.clientHeight) return;
    const { top, height } = scroller.getBoundingClientRect();
    const readingY = top + height * EYE;
    const under = (element: Element): boolean => {
      const at = element.getBoundingClientRect();
      return at.top <= readingY && at.bottom > readingY;
    };
    const batch = scroller.scrollTop > AT_TOP && this.boxes.find(({ element }) => under(element));
    const card = batch && [...batch.element.children].find(under);
    if (!card) {
      if (scroller.scrollTop <= AT_TOP) this.place = null;
      return;
    }
    const at = card.getBoundingClientRect();
    this.place = { id: (card as HTMLElement).dataset['vpost'] ?? '', part: (readingY - at.top) / at.height };
  }
}
