/** Text that is markup already. Everything else is escaped when it enters a template. */
export class Markup {
  constructor(private readonly text: string) {}
  toString(): string {
    return this.text;
  }
}

export type MarkupPart = Markup | string | number | null | undefined | false | readonly MarkupPart[];

const ENTITIES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

export function esc(text: string): string {
  return String(text).replace(/[&<>"]/g, (char) => ENTITIES[char] ?? char);
}

function write(part: MarkupPart): string {
  if (part == null || part === false) return '';
  if (part instanceof Markup) return part.toString();
  if (Array.isArray(part)) return part.map(write).join('');
  return esc(String(part));
}

const OPEN_STYLE = /(?:^|\s)(?:style|fill|stroke|stop-color)="[^"]*$/;
/** Numbers, words, colours and tokens. It can neither begin another declaration nor name an address. */
const ONE_VALUE = /^(?:(?:rgba?|hsla?|var)\(|url\(#|[\w .,%#)+-])*$/;

/** Escaping doesn't help inside a style: whatever is more than one plain value stays out. */
function writeInStyle(part: MarkupPart): string {
  if (Array.isArray(part)) return part.map(writeInStyle).join('');
  const text = write(part);
  return part instanceof Markup || ONE_VALUE.test(text) ? text : '';
}

const writersOf = new WeakMap<TemplateStringsArray, (typeof write)[]>();

/** How each hole of a template is filled. */
function writers(strings: TemplateStringsArray): (typeof write)[] {
  let found = writersOf.get(strings);
  if (!found) {
    found = strings.map((_, i) => (OPEN_STYLE.test(strings.slice(0, i + 1).join('')) ? writeInStyle : write));
    writersOf.set(strings, found);
  }
  return found;
}

/**
 * Markup text whose values escape themselves; attribute values stand between double quotes. A hole inside `style`, `fill`
 * or `stroke` takes one value: a measure or a `Color`, as in `style="--c:${color};width:${share}%"`.
 */
export function html(strings: TemplateStringsArray, ...parts: readonly MarkupPart[]): Markup {
  const fill = writers(strings);
  let text = strings[0] ?? '';
  for (let i = 0; i < parts.length; i++) text += (fill[i] ?? write)(parts[i]) + (strings[i + 1] ?? '');
  return new Markup(text);
}

/** Marks text of the app's own (an SVG path, say) as markup. Never for text from people or from outside. */
export function trustAsHtml(text: string): Markup {
  return new Markup(text);
}

/** The one way by which markup enters the page. */
export function setInnerHtml(element: Element, markup: Markup): void {
  element.innerHTML = markup.toString();
}
