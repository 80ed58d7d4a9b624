/**
 * Calculates the keys under which dictionaries store their translations. The build writes the dictionaries with these
 * keys, and the page uses the same keys to look up texts. This applies to all languages except Russian and English.
 */

/** The 32-bit FNV-1a hash of the text's UTF-16 code units, as eight hexadecimal digits. */
export function hashPhrase(text: string): string {
  let value = 0x811c9dc5;
  for (let i = 0; i < text.length; i++) value = Math.imul(value ^ text.charCodeAt(i), 0x01000193);
  return (value >>> 0).toString(16).padStart(8, '0');
}

/**
 * Returns the text from which the dictionary key of a translation is calculated: the English text, or `contextPhrase`
 * and the English text joined as in gettext. `contextPhrase` is the Russian phrase; it tells the meanings of an
 * ambiguous English text apart.
 */
export function addTranslationContext(contextPhrase: string | undefined, english: string): string {
  return contextPhrase ? `${contextPhrase}\u0004${english}` : english;
}
