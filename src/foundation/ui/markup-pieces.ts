/**
 * Markup cut at its tags: texts at even places, tags at odd ones. Our templates escape every value, so a "<" always
 * begins a tag and a ">" always ends it.
 */
export function splitMarkupAtTags(text: string): string[] {
  return text.split(/(<[^>]*>)/);
}

const CHARACTERS: Readonly<Record<string, string>> = { '&amp;': '&', '&lt;': '<', '&gt;': '>', '&quot;': '"' };

/** What a text or a value says; null when it holds an entity that only a parser knows. */
export function unescapeHtml(piece: string): string | null {
  if (!piece.includes('&')) return piece;
  if (/&(?!(?:amp|lt|gt|quot);)/.test(piece)) return null;
  return piece.replace(/&\w+;/g, (entity) => CHARACTERS[entity] ?? entity);
}

/** The attributes of an opening tag, its name as the first one. */
function attributes(tag: string): Map<string, string> {
  return new Map(
    Array.from(tag.matchAll(/([^\s="<>/]+)(?:="([^"]*)")?/g), ([, name = '', value = '']) => [name, value]),
  );
}

/** What an element stands for is told by its id and its data: with others it is another one. */
export function isIdentityAttribute(name: string): boolean {
  return name === 'id' || name.startsWith('data-');
}

/** The attributes that differ between two tags; null when the second one begins another element, or says it in another way. */
export function diffTagAttributes(before: string, after: string): [name: string, value: string][] | null {
  const [old, next] = [attributes(before), attributes(after)];
  const changes: [string, string][] = [];
  if (old.size !== next.size || [...old.keys()].join() !== [...next.keys()].join()) return null;
  for (const [name, value] of next) {
    if (old.get(name) === value) continue;
    const text = unescapeHtml(value);
    if (text === null || isIdentityAttribute(name)) return null;
    changes.push([name, text]);
  }
  return changes;
}
