/** The keys of the further languages' dictionaries. The build makes them and the page looks them up. */

/** 32-bit FNV-1a over the text's UTF-16 units, as eight hexadecimal digits. */
export function hash(text: string): string {
  let value = 0x811c9dc5;
  for (let i = 0; i < text.length; i++) value = Math.imul(value ^ text.charCodeAt(i), 0x01000193);
  return (value >>> 0).toString(16).padStart(8, '0');
}

/** An English text in the meaning of one phrase, joined the way gettext joins a context to its text. */
export function addTranslationContext(phrase: string | undefined, english: string): string {
  return phrase ? `${phrase}\u0004${english}` : english;
}
