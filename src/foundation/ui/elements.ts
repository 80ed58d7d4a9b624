/**
 * Finds, creates and updates elements of the page. Also has a few functions for the device: vibration, the type of
 * pointer and the covered area at the top of the screen.
 */
import { type Markup, setInnerHtml } from '../text/markup';
import { native } from '../native';

export function $<E extends Element = HTMLElement>(selector: string, root: ParentNode = document): E | null {
  return root.querySelector<E>(selector);
}

export function $$<E extends Element = HTMLElement>(selector: string, root: ParentNode = document): E[] {
  return [...root.querySelectorAll<E>(selector)];
}

/** Returns the first element that matches. Throws if there is none, so only use it for markup that is always there. */
export function requireElement(container: Element, selector: string): HTMLElement {
  const found = $(selector, container);
  if (!found) throw new Error(`No element matches ${selector}`);
  return found;
}

/** Creates the first element of the markup. Also works for table rows and other fragments. */
export function createElementFromMarkup<E extends HTMLElement = HTMLElement>(markup: Markup): E {
  const template = document.createElement('template');
  setInnerHtml(template, markup);
  const first = template.content.firstElementChild;
  if (!first) throw new Error('markup without an element');
  return document.importNode(first, true) as unknown as E;
}

const lastMarkup = new WeakMap<Element, string>();

/**
 * Writes markup into the element and returns true. Does nothing and returns false if the element is missing, or if the
 * markup is the same as in the previous call, because writing it again would cost a layout.
 */
export function setHtml(element: Element | null | undefined, markup: Markup): boolean {
  const text = markup.toString();
  if (!element || lastMarkup.get(element) === text) return false;
  lastMarkup.set(element, text);
  setInnerHtml(element, markup);
  return true;
}

/** Sets the text. An existing text node is changed instead of replaced, which saves the browser a style calculation. */
export function setText(element: Element | null | undefined, value: string): void {
  if (!element || element.textContent === value) return;
  const only = element.childNodes.length === 1 ? element.firstChild : null;
  if (value && only?.nodeType === Node.TEXT_NODE) only.nodeValue = value;
  else element.textContent = value;
}

/** Makes the phone vibrate briefly; does nothing in a browser. */
export function vibrate(): void {
  if (native.available) native.sync('haptic');
}

/** The height in pixels that the phone's camera or the buttons of the program's window cover at the top. */
export function getTopSafeAreaInset(): number {
  return Number.parseFloat(getComputedStyle(document.documentElement).getPropertyValue('--above')) || 0;
}

/** Whether the device's main pointer is precise, as a mouse is and a finger isn't. */
export function hasFinePointer(): boolean {
  return matchMedia('(pointer: fine)').matches;
}
