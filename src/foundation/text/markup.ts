/** A text that is HTML already. The `html` template escapes every other value. */
export class Markup {
  constructor(private readonly text: string) {}
  toString(): string {
    return this.text;
  }
}

export type MarkupPart = Markup | string | number | null | undefined | false | readonly MarkupPart[];

const ENTITIES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

export function escapeHtml(text: string): string {
  return String(text).replace(/[&<>"]/g, (char) => ENTITIES[char] ?? char);
}

function renderPart(part: MarkupPart): string {
  if (part == null || part === false) return '';
  if (part instanceof Markup) return part.toString();
  if (Array.isArray(part)) return part.map(renderPart).join('');
  return escapeHtml(String(part));
}

const INSIDE_STYLE_ATTRIBUTE = /(?:^|\s)(?:style|fill|stroke|stop-color)="[^"]*$/;
/**
 * Matches numbers, words, colours, and references to style tokens or to elements of the page, as in `url(#id)`. Such a
 * value can't start another declaration or load a file.
 */
const SAFE_STYLE_VALUE = /^(?:(?:rgba?|hsla?|var)\(|url\(#|[\w .,%#)+-])*$/;

/**
 * Renders a value inside a style. Escaping isn't enough there, so a text that doesn't match `SAFE_STYLE_VALUE` is left
 * out. `Markup` is inserted as it is.
 */
function renderPartInStyle(part: MarkupPart): string {
  if (Array.isArray(part)) return part.map(renderPartInStyle).join('');
  const text = renderPart(part);
  return part instanceof Markup || SAFE_STYLE_VALUE.test(text) ? text : '';
}

const rendererCache = new WeakMap<TemplateStringsArray, (typeof renderPart)[]>();

/**
 * Returns, for each placeholder of a template, the function that renders the placeholder's value. Values inside a style
 * need other rules than the rest.
 */
function getPartRenderers(strings: TemplateStringsArray): (typeof renderPart)[] {
  let found = rendererCache.get(strings);
  if (!found) {
    found = strings.map((_, i) =>
      INSIDE_STYLE_ATTRIBUTE.test(strings.slice(0, i + 1).join('')) ? renderPartInStyle : renderPart,
    );
    rendererCache.set(strings, found);
  }
  return found;
}

/**
 * Creates markup from a template and escapes every value that isn't `Markup`. Attribute values must be in double
 * quotes. A placeholder inside `style`, `fill` or `stroke` accepts a single value, such as a length or a `Color`:
 * `style="--c:${color};width:${share}%"`.
 */
export function html(strings: TemplateStringsArray, ...parts: readonly MarkupPart[]): Markup {
  const fill = getPartRenderers(strings);
  let text = strings[0] ?? '';
  for (let i = 0; i < parts.length; i++) text += (fill[i] ?? renderPart)(parts[i]) + (strings[i + 1] ?? '');
  return new Markup(text);
}

/**
 * Marks a text of the app itself, such as an SVG path, as markup. Never use it for text from users or other sources.
 */
export function trustAsHtml(text: string): Markup {
  return new Markup(text);
}

/**
 * Replaces the content of an element. All HTML of the app is parsed here, and only `Markup` is accepted, so that no
 * unescaped text gets into the page.
 */
export function setInnerHtml(element: Element, markup: Markup): void {
  element.innerHTML = markup.toString();
}
