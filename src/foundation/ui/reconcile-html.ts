/**
 * Updates the markup of an element by changing only the nodes that differ, so that the focus and loaded images are
 * preserved.
 */
import { type Markup, setInnerHtml } from '../text/markup';
import { splitMarkupAtTags, decodeBasicHtmlEntities, diffTagAttributes, isIdOrDataAttribute } from './markup-pieces';

interface RenderedMarkup {
  text: string;
  /**
   * A copy of the nodes that were created from the markup. The copy isn't on the page, so changes of the page's
   * elements don't affect it.
   */
  copy: Node;
  /**
   * The markup split into tags and texts, with the node in `copy` that belongs to each part. Null if the parts haven't
   * been needed since the markup was last parsed, or if they don't match the nodes.
   */
  parts: { parts: string[]; nodes: (Node | null)[] } | null;
}

const renderedMarkup = new WeakMap<Element, RenderedMarkup>();
/** Maps the nodes of the copies that `renderedMarkup` contains to the corresponding nodes on the page. */
const liveNodes = new WeakMap<Node, ChildNode>();
/** The element by which a browser replaces texts when it translates the page. */
const TRANSLATION_TAG = 'FONT';

function parse(markup: Markup): Node {
  const template = document.createElement('template');
  setInnerHtml(template, markup);
  return template.content;
}

type AttributeChanges = [name: string, value: string | null][];

/**
 * Returns the attributes that differ between two versions of an element. Returns null if the tag name, the id or a data
 * attribute differs, because the second element then isn't a new version of the first.
 */
function diffAttributes(before: Element, after: Element): AttributeChanges | null {
  const changes: AttributeChanges = [];
  if (before.nodeName !== after.nodeName) return null;
  for (const { name, value } of after.attributes) if (before.getAttribute(name) !== value) changes.push([name, value]);
  if (before.attributes.length > after.attributes.length - changes.length) {
    for (const name of before.getAttributeNames()) if (!after.hasAttribute(name)) changes.push([name, null]);
  }
  return changes.some(([name]) => isIdOrDataAttribute(name)) ? null : changes;
}

function applyAttributes(changes: AttributeChanges, element: Element): void {
  for (const [name, value] of changes) {
    if (value === null) element.removeAttribute(name);
    else element.setAttribute(name, value);
  }
}

function linkNodes(shape: Node, live: ChildNode): void {
  liveNodes.set(shape, live);
  for (
    let one = shape.firstChild, other = live.firstChild;
    one && other;
    one = one.nextSibling, other = other.nextSibling
  )
    linkNodes(one, other);
}

function createLiveNode(shape: Node): ChildNode {
  const live = document.importNode(shape, true) as ChildNode;
  linkNodes(shape, live);
  return live;
}

/**
 * Removes the browser's translation of an element that is about to change. The browser then translates the new text.
 */
function removeBrowserTranslation(shape: Node, live: Element): void {
  const foreign = [...live.children].filter(({ nodeName }) => nodeName === TRANSLATION_TAG);
  if (foreign.length === 0) return;
  const own = [...shape.childNodes].map((one) => liveNodes.get(one));
  // The page's code may have removed some of the elements itself.
  const stay = own.filter((one) => one && (one.nodeType === Node.TEXT_NODE || live.contains(one))) as ChildNode[];
  for (const one of foreign) one.remove();
  let next: ChildNode | null = null;
  for (const one of stay.toReversed()) {
    if (one.parentNode !== live) live.insertBefore(one, next);
    next = one;
  }
}

/**
 * Updates a node on the page (`live`) and its stored copy (`before`) to the new markup (`after`). Returns false if the
 * node has to be replaced.
 */
function updateNode(before: Node, after: Node, live: Node): boolean {
  if (before.nodeType !== after.nodeType) return false;
  if (before instanceof Element && after instanceof Element && live instanceof Element) {
    const changes = diffAttributes(before, after);
    if (!changes) return false;
    applyAttributes(changes, before);
    applyAttributes(changes, live);
    updateChildren(before, after, live);
  } else if (before.nodeValue !== after.nodeValue) before.nodeValue = live.nodeValue = after.nodeValue;
  return true;
}

/**
 * The node on the page before which a new one is inserted. This is the first node, starting at index `from`, that is
 * still on the page. Null means that the new node is added at the end.
 */
function findInsertionPoint(shapes: readonly Node[], from: number, live: Node): Node | null {
  for (const shape of shapes.slice(from)) {
    const node = liveNodes.get(shape);
    if (node?.parentNode === live) return node;
  }
  return null;
}

/**
 * Returns the index of the first element, starting at `from`, that has the same tag name, id and data attributes as
 * `next`. Returns -1 if there is none, or if `next` has neither an id nor a data attribute.
 */
function findCurrentIndex(list: readonly Node[], from: number, next: Node): number {
  if (!(next instanceof Element) || !next.getAttributeNames().some(isIdOrDataAttribute)) return -1;
  return list.findIndex((one, i) => i >= from && one instanceof Element && diffAttributes(one, next) !== null);
}

function updateChildren(before: Node, after: Node, live: Element): void {
  removeBrowserTranslation(before, live);
  const old = [...before.childNodes];
  const next = [...after.childNodes];
  next.forEach((child, i) => {
    // Rows that change their order are moved instead of created again.
    const now = findCurrentIndex(old, i, child);
    const [moved] = now > i ? old.splice(now, 1) : [];
    if (moved) {
      const there = liveNodes.get(moved);
      if (there?.parentNode === live) live.insertBefore(there, findInsertionPoint(old, i, live));
      before.insertBefore(moved, old[i] ?? null);
      old.splice(i, 0, moved);
    }
    const was = old[i];
    if (was?.isEqualNode(child)) return;
    const there = was && liveNodes.get(was);
    if (was && there && updateNode(was, child, there)) return;
    live.insertBefore(createLiveNode(child), findInsertionPoint(old, i, live));
    if (was) was.replaceWith(child);
    else before.appendChild(child);
    if (there?.parentNode === live) there.remove();
  });
  for (const gone of old.slice(next.length)) {
    const there = liveNodes.get(gone);
    if (there?.parentNode === live) there.remove();
    gone.remove();
  }
}

/**
 * Finds the node that the parser has created for each part of the markup. Returns null if the parser has changed the
 * markup's structure, for example by adding an element.
 */
function mapPartsToNodes({ text, copy: shape }: RenderedMarkup): RenderedMarkup['parts'] {
  const parts = splitMarkupAtTags(text);
  const walker = document.createTreeWalker(shape);
  const nodes: (Node | null)[] = [];
  for (const [i, part] of parts.entries()) {
    const made = part === '' || part.startsWith('</') ? null : walker.nextNode();
    if (
      i % 2 === 0
        ? made && made.nodeValue !== decodeBasicHtmlEntities(part)
        : made && made.nodeType !== Node.ELEMENT_NODE
    )
      return null;
    nodes.push(made);
  }
  return walker.nextNode() ? null : { parts, nodes };
}

/**
 * Updates texts and attributes without parsing the markup. Returns false and changes nothing if the markup differs in
 * more than these, or if a new text needs an HTML parser.
 */
function updateWithoutParsing(before: RenderedMarkup, text: string): boolean {
  before.parts ??= mapPartsToNodes(before);
  const parts = splitMarkupAtTags(text);
  if (!before.parts || before.parts.parts.length !== parts.length) return false;
  const { parts: old, nodes } = before.parts;
  const changed: [node: Node, changes: string | AttributeChanges][] = [];
  for (const [i, part] of parts.entries()) {
    const was = old[i] ?? '';
    if (part === was) continue;
    const node = nodes[i];
    const changes = i % 2 === 0 ? decodeBasicHtmlEntities(part) : diffTagAttributes(was, part);
    if (!node || changes === null || part === '') return false;
    changed.push([node, changes]);
  }
  for (const [node, changes] of changed) {
    const live = liveNodes.get(node);
    const parent = live?.parentNode ? null : node.parentNode;
    if (parent) removeBrowserTranslation(parent, liveNodes.get(parent) as Element);
    for (const one of [node, live]) {
      if (typeof changes !== 'string') applyAttributes(changes, one as Element);
      else if (one) one.nodeValue = changes;
    }
  }
  before.parts.parts = parts;
  return true;
}

/**
 * Updates markup that changes often. Elements that stay aren't replaced, so that a click, the focus, the hover state
 * and loaded images are preserved, and only real differences cost a layout. Returns false if the element is missing, or
 * if the markup is the same as in the previous call.
 */
export function reconcileHtml(element: Element | null | undefined, markup: Markup): boolean {
  const text = markup.toString();
  const before = element ? renderedMarkup.get(element) : undefined;
  if (!element || before?.text === text) return false;
  if (before) {
    if (!updateWithoutParsing(before, text)) {
      updateChildren(before.copy, parse(markup), element);
      before.parts = null;
    }
    before.text = text;
  } else {
    const shape = parse(markup);
    element.replaceChildren(...[...shape.childNodes].map(createLiveNode));
    liveNodes.set(shape, element);
    renderedMarkup.set(element, { text, copy: shape, parts: null });
  }
  return true;
}
