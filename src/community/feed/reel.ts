/**
 * The cards of a list, however long it has grown, each page of them in a box. Only boxes near the window are drawn; the
 * others keep their height. Whatever changes around the post that is being read, that post stays where it is.
 */
import { put, html } from '../../foundation/text/markup';
import { $, el } from '../../foundation/ui/elements';
import { postHtml } from '../cards/card';
import type { Post } from '../cards/held';

interface Box {
  posts: readonly Post[];
  element: HTMLElement;
  /** As it was written last; null while the box is empty. */
  text: string | null;
  height: number;
}

/** So far beyond the window cards are drawn, px. */
const AHEAD = 6000;
/** A person reads about there, as a part of the window's height. */
const EYE = 0.3;
/** Less than this is no scrolling, px. */
const AT_TOP = 4;

export class Reel {
  readonly element = el(html`<div></div>`);
  private boxes: Box[] = [];
  private scroller: HTMLElement | null = null;
  private stand = new AbortController();
  /** The post that is being read, and how much of it has been passed. Null at the top. */
  private place: { id: string; part: number } | null = null;

  get scrolled(): boolean {
    return this.place !== null;
  }

  set(posts: readonly Post[]): void {
    this.boxes = [];
    this.element.replaceChildren();
    this.add(posts, 'last');
  }

  add(posts: readonly Post[], place: 'first' | 'last'): void {
    if (posts.length === 0) return;
    const box: Box = { posts, element: el(html`<div class="v-batch"></div>`), text: null, height: 0 };
    this.boxes = place === 'first' ? [box, ...this.boxes] : [...this.boxes, box];
    if (place === 'first') this.element.prepend(box.element);
    else this.element.append(box.element);
    // Also when nobody has come near: its height counts.
    this.draw(box);
    if (place === 'first') this.settle();
    else this.look();
  }

  remove(id: string): void {
    const box = this.boxes.find(({ posts }) => posts.some((post) => post.id === id));
    if (!box) return;
    box.posts = box.posts.filter((post) => post.id !== id);
    $(`[data-vpost="${CSS.escape(id)}"]`, box.element)?.remove();
    this.look();
  }

  /** The list stands on the page, in what scrolls it. */
  standIn(scroller: HTMLElement): void {
    this.stand.abort();
    this.stand = new AbortController();
    this.scroller = scroller;
    for (const box of this.boxes) if (box.text !== null) this.draw(box);
    let width = scroller.clientWidth;
    const sizes = new ResizeObserver(() => {
      if (scroller.clientWidth === width) return this.look();
      width = scroller.clientWidth;
      this.settle();
    });
    sizes.observe(scroller);
    this.stand.signal.addEventListener('abort', () => sizes.disconnect());
    scroller.addEventListener('scroll', () => this.look(), { passive: true, signal: this.stand.signal });
    // Whoever draws the page puts it at a height of its own first.
    queueMicrotask(() => this.settle());
  }

  /** Off the page only the posts and their heights are kept. */
  rest(): void {
    this.stand.abort();
    this.scroller = null;
    for (const box of this.boxes) this.empty(box);
  }

  private draw(box: Box): void {
    const cards = html`${box.posts.map((post) => postHtml(post))}`;
    if (box.text === String(cards)) return;
    box.text = String(cards);
    put(box.element, cards);
    box.element.style.height = '';
    // Shown for two frames, each card leaves the browser its height for the time when it is out of sight.
    box.element.classList.add('v-new');
    requestAnimationFrame(() => requestAnimationFrame(() => box.element.classList.remove('v-new')));
  }

  private empty(box: Box): void {
    box.text = null;
    box.element.style.height = `${box.height}px`;
    box.element.replaceChildren();
  }

  /** Back to the post that was being read, after something else has changed its place. */
  private settle(): void {
    this.findPlace();
    // What is drawn there now may have another height than it had.
    if (this.fill()) this.findPlace();
    this.look();
  }

  private findPlace(): void {
    const { place, scroller } = this;
    const box = place && this.boxes.find(({ posts }) => posts.some(({ id }) => id === place.id));
    if (!box || !scroller?.clientHeight) return;
    this.draw(box);
    const card = $(`[data-vpost="${CSS.escape(place.id)}"]`, box.element)?.getBoundingClientRect();
    const window = scroller.getBoundingClientRect();
    const moved = card ? card.top + card.height * place.part - window.top - window.height * EYE : 0;
    // Not for a fraction of a pixel: it would end a fling.
    if (Math.abs(moved) >= 1) scroller.scrollTop += moved;
  }

  /** Draws what has come near the window and empties what is far from it. True when it has drawn something. */
  private fill(): boolean {
    const { top, bottom, height } = this.scroller?.getBoundingClientRect() ?? new DOMRect();
    if (height === 0) return false;
    const missing: Box[] = [];
    const far: Box[] = [];
    for (const box of this.boxes) {
      const at = box.element.getBoundingClientRect();
      if (box.text !== null) box.height = at.height;
      const near = at.bottom > top - AHEAD && at.top < bottom + AHEAD;
      if (near && box.text === null) missing.push(box);
      if (!near && box.text !== null && !box.element.contains(document.activeElement)) far.push(box);
    }
    for (const box of far) this.empty(box);
    for (const box of missing) this.draw(box);
    return missing.length > 0;
  }

  private look(): void {
    this.fill();
    const { scroller } = this;
    if (!scroller?.clientHeight) return;
    const { top, height } = scroller.getBoundingClientRect();
    const eye = top + height * EYE;
    const under = (element: Element): boolean => {
      const at = element.getBoundingClientRect();
      return at.top <= eye && at.bottom > eye;
    };
    const box = scroller.scrollTop > AT_TOP && this.boxes.find(({ element }) => under(element));
    const card = box && [...box.element.children].find(under);
    if (!card) {
      if (scroller.scrollTop <= AT_TOP) this.place = null;
      return;
    }
    const at = card.getBoundingClientRect();
    this.place = { id: (card as HTMLElement).dataset['vpost'] ?? '', part: (eye - at.top) / at.height };
  }
}
