/**
 * Splits markup at its tags: texts have even indices, tags odd ones. This works because the `html` template escapes
 * every value, so that "<" always begins a tag.
 */
export function splitMarkupAtTags(text: string): string[] {
  return text.split(/(<[^>]*>)/);
}

const CHARACTERS: Readonly<Record<string, string>> = { '&amp;': '&', '&lt;': '<', '&gt;': '>', '&quot;': '"' };

/**
 * Decodes the entities that the `html` template writes, such as "&amp;". Returns null if the text contains any other
 * entity, because decoding it needs an HTML parser.
 */
export function decodeBasicHtmlEntities(piece: string): string | null {
  if (!piece.includes('&')) return piece;
  if (/&(?!(?:amp|lt|gt|quot);)/.test(piece)) return null;
  return piece.replace(/&\w+;/g, (entity) => CHARACTERS[entity] ?? entity);
}

/** The attributes of an opening tag. The tag's name is the first entry. */
function parseAttributes(tag: string): Map<string, string> {
  return new Map(
    Array.from(tag.matchAll(/([^\s="<>/]+)(?:="([^"]*)")?/g), ([, name = '', value = '']) => [name, value]),
  );
}

/**
 * Whether an attribute identifies its element, as the id and data attributes do. When markup is updated, two elements
 * that differ in such an attribute are treated as different elements.
 */
export function isIdOrDataAttribute(attributeName: string): boolean {
  return attributeName === 'id' || attributeName.startsWith('data-');
}

/**
 * The attributes whose values differ between two versions of a tag. Null if the values can't be compared one by one:
 * the new tag is another element, has other attributes, or needs an HTML parser.
 */
export function diffTagAttributes(oldTag: string, newTag: string): [name: string, value: string][] | null {
  const [old, next] = [parseAttributes(oldTag), parseAttributes(newTag)];
  const changes: [string, string][] = [];
  if (old.size !== next.size || [...old.keys()].join() !== [...next.keys()].join()) return null;
  for (const [name, value] of next) {
    if (old.get(name) === value) continue;
    const text = decodeBasicHtmlEntities(value);
    if (text === null || isIdOrDataAttribute(name)) return null;
    changes.push([name, text]);
  }
  return changes;
}
