/** Text that is markup already. Everything else is escaped when it enters a template. */
export class Markup {
  constructor(private readonly text: string) {}
  toString(): string {
    return this.text;
  }
}

export type Part = Markup | string | number | null | undefined | false | readonly Part[];

const ENTITIES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

export function esc(text: string): string {
  return String(text).replace(/[&<>"]/g, (char) => ENTITIES[char] ?? char);
}

function write(part: Part): string {
  if (part == null || part === false) return '';
  if (part instanceof Markup) return part.toString();
  if (Array.isArray(part)) return part.map(write).join('');
  return esc(String(part));
}

/** Markup text whose values escape themselves; attribute values stand between double quotes. */
export function html(strings: TemplateStringsArray, ...parts: readonly Part[]): Markup {
  let text = strings[0] ?? '';
  for (let i = 0; i < parts.length; i++) text += write(parts[i]) + (strings[i + 1] ?? '');
  return new Markup(text);
}

/** Marks text of the app's own (an SVG path, say) as markup. Never for text from people or from outside. */
export function trusted(text: string): Markup {
  return new Markup(text);
}

/** The one way by which markup enters the page. */
export function put(element: Element, markup: Markup): void {
  element.innerHTML = markup.toString();
}
