import { type Markup, put } from './markup';

interface Written {
  text: string;
  /** The markup as it was written, untouched by what the page did to its elements since. */
  shape: Node;
}

const written = new WeakMap<Element, Written>();
/** From a node of a shape to the one that the page shows for it. */
const shown = new WeakMap<Node, Node>();

function parse(markup: Markup): Node {
  const template = document.createElement('template');
  put(template, markup);
  return template.content;
}

/** What an element stands for is told by its data: with other data it is another one. */
function meaning(element: Element): string {
  let text = element.nodeName;
  for (const { name, value } of element.attributes) if (name === 'id' || name.startsWith('data-')) text += `|${name}=${value}`;
  return text;
}

function isSame(before: Node, after: Node): boolean {
  if (before instanceof Element && after instanceof Element) return meaning(before) === meaning(after);
  return before.nodeType === after.nodeType && !(after instanceof Element);
}

function pair(shape: Node, live: Node): void {
  shown.set(shape, live);
  shape.childNodes.forEach((child, i) => {
    const other = live.childNodes[i];
    if (other) pair(child, other);
  });
}

function fresh(shape: Node): Node {
  const live = document.importNode(shape, true);
  pair(shape, live);
  return live;
}

function renewAttributes(before: Element, after: Element, live: Element): void {
  for (const { name, value } of after.attributes) if (before.getAttribute(name) !== value) live.setAttribute(name, value);
  for (const { name } of before.attributes) if (!after.hasAttribute(name)) live.removeAttribute(name);
}

function renewNode(before: Node, after: Node, live: Node): void {
  shown.set(after, live);
  if (before instanceof Element && after instanceof Element && live instanceof Element) renewAttributes(before, after, live);
  else if (before.nodeValue !== after.nodeValue) live.nodeValue = after.nodeValue;
  renewChildren(before, after, live);
}

/** The page may have taken elements away itself: the first of these that is still there. */
function firstThere(shapes: readonly Node[], from: number, live: Node): Node | null {
  for (const shape of shapes.slice(from)) {
    const node = shown.get(shape);
    if (node?.parentNode === live) return node;
  }
  return null;
}

function renewChildren(before: Node, after: Node, live: Node): void {
  const old = [...before.childNodes];
  after.childNodes.forEach((child, i) => {
    const was = old[i];
    const there = was && shown.get(was);
    if (was && there && isSame(was, child)) {
      renewNode(was, child, there);
      return;
    }
    live.insertBefore(fresh(child), firstThere(old, i, live));
    if (there?.parentNode === live) live.removeChild(there);
  });
  for (const gone of old.slice(after.childNodes.length)) {
    const there = shown.get(gone);
    if (there?.parentNode === live) live.removeChild(there);
  }
}

/**
 * Writes markup that changes every few seconds. Elements that stay remain the same ones: a press under way, the focus,
 * the mouse over them and a loaded picture outlive the change, and only what differs costs a layout.
 */
export function renew(element: Element | null | undefined, markup: Markup): boolean {
  const text = markup.toString();
  const before = element ? written.get(element) : undefined;
  if (!element || before?.text === text) return false;
  const shape = parse(markup);
  if (before) renewChildren(before.shape, shape, element);
  else element.replaceChildren(...[...shape.childNodes].map(fresh));
  written.set(element, { text, shape });
  return true;
}
