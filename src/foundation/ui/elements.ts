import { type Markup, setInnerHtml } from '../text/markup';
import { native } from '../native';

export function $<E extends Element = HTMLElement>(selector: string, root: ParentNode = document): E | null {
  return root.querySelector<E>(selector);
}

export function $$<E extends Element = HTMLElement>(selector: string, root: ParentNode = document): E[] {
  return [...root.querySelectorAll<E>(selector)];
}

/** The first element of the markup; table rows and other fragments parse too. */
export function el<E extends HTMLElement = HTMLElement>(markup: Markup): E {
  const template = document.createElement('template');
  setInnerHtml(template, markup);
  const first = template.content.firstElementChild;
  if (!first) throw new Error('markup without an element');
  return document.importNode(first, true) as unknown as E;
}

const written = new WeakMap<Element, string>();

/** Writes only what differs from its own last writing, so an unchanged figure costs no layout. */
export function setHtml(element: Element | null | undefined, markup: Markup): boolean {
  const text = markup.toString();
  if (!element || written.get(element) === text) return false;
  written.set(element, text);
  setInnerHtml(element, markup);
  return true;
}

/** A text that is there is rewritten in place: a new node would have styles looked at anew. */
export function setText(element: Element | null | undefined, value: string): void {
  if (!element || element.textContent === value) return;
  const only = element.childNodes.length === 1 ? element.firstChild : null;
  if (value && only?.nodeType === Node.TEXT_NODE) only.nodeValue = value;
  else element.textContent = value;
}

/** A short vibration, where there is a host. */
export function haptic(): void {
  if (native.available) native.sync('haptic');
}

/** How many pixels of the top aren't the page's: a camera is there, or the buttons of the program's window. */
export function getTopInset(): number {
  return Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue('--above')) || 0;
}

/** A mouse or another fine pointer: a computer. */
export function hasFinePointer(): boolean {
  return matchMedia('(pointer: fine)').matches;
}
