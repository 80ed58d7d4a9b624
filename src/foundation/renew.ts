import { type Markup, put } from './markup';

interface Written {
  text: string;
  /** The markup as it was written last, untouched by what the page did to its elements since. */
  shape: Node;
}

const written = new WeakMap<Element, Written>();
/** From a node of a shape to the one that the page shows for it. */
const shown = new WeakMap<Node, ChildNode>();

function parse(markup: Markup): Node {
  const template = document.createElement('template');
  put(template, markup);
  return template.content;
}

type Changes = [name: string, value: string | null][];

/** What an element stands for is told by its id and its data: with others it is another one. Null then. */
function attributeChanges(before: Element, after: Element): Changes | null {
  const changes: Changes = [];
  if (before.nodeName !== after.nodeName) return null;
  for (const { name, value } of after.attributes) if (before.getAttribute(name) !== value) changes.push([name, value]);
  if (before.attributes.length > after.attributes.length - changes.length) {
    for (const name of before.getAttributeNames()) if (!after.hasAttribute(name)) changes.push([name, null]);
  }
  return changes.some(([name]) => name === 'id' || name.startsWith('data-')) ? null : changes;
}

function apply(changes: Changes, element: Element): void {
  for (const [name, value] of changes) {
    if (value === null) element.removeAttribute(name);
    else element.setAttribute(name, value);
  }
}

function pair(shape: Node, live: Node): void {
  shape.childNodes.forEach((child, i) => {
    const other = live.childNodes[i];
    if (!other) return;
    shown.set(child, other);
    pair(child, other);
  });
}

function fresh(shape: Node): ChildNode {
  const live = document.importNode(shape, true) as ChildNode;
  shown.set(shape, live);
  pair(shape, live);
  return live;
}

/** Brings a node of the shape, and what the page shows for it, to the new markup. False for a node that can't become it. */
function renewNode(before: Node, after: Node, live: Node): boolean {
  if (before.nodeType !== after.nodeType) return false;
  if (before instanceof Element && after instanceof Element && live instanceof Element) {
    const changes = attributeChanges(before, after);
    if (!changes) return false;
    apply(changes, before);
    apply(changes, live);
    renewChildren(before, after, live);
  } else if (before.nodeValue !== after.nodeValue) before.nodeValue = live.nodeValue = after.nodeValue;
  return true;
}

/** Where a new node goes: before the first of these that the page hasn't taken away itself. */
function firstThere(shapes: readonly Node[], from: number, live: Node): Node | null {
  for (const shape of shapes.slice(from)) {
    const node = shown.get(shape);
    if (node?.parentNode === live) return node;
  }
  return null;
}

function renewChildren(before: Node, after: Node, live: Node): void {
  const old = [...before.childNodes];
  [...after.childNodes].forEach((child, i) => {
    const was = old[i];
    if (was?.isEqualNode(child)) return;
    const there = was && shown.get(was);
    if (was && there && renewNode(was, child, there)) return;
    live.insertBefore(fresh(child), firstThere(old, i, live));
    if (was) was.replaceWith(child);
    else before.appendChild(child);
    if (there?.parentNode === live) there.remove();
  });
  for (const gone of old.slice(after.childNodes.length)) {
    const there = shown.get(gone);
    if (there?.parentNode === live) there.remove();
    gone.remove();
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
  const next = parse(markup);
  if (before) {
    renewChildren(before.shape, next, element);
    before.text = text;
  } else {
    element.replaceChildren(...[...next.childNodes].map(fresh));
    written.set(element, { text, shape: next });
  }
  return true;
}
