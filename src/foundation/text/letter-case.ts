/** Capitals by a language's own rules: Azerbaijani writes i as İ, and Georgian has capitals in Unicode only. */

export function inCapitals(text: string, lang: string): string {
  return lang === 'ka' ? text : text.toLocaleUpperCase(lang);
}

export function withCapital(text: string, lang: string): string {
  return inCapitals(text.charAt(0), lang) + text.slice(1);
}

/** For a label within a sentence: German keeps the capitals of the nouns after the first word. */
export function withSmall(text: string, lang: string): string {
  return text.charAt(0).toLocaleLowerCase(lang) + text.slice(1);
}

/** For a search: one letter for i, ı, I and İ, and one for all that people type as an apostrophe. */
export function forSearch(text: string): string {
  return text
    .replace(/[İı]/g, 'i')
    .replace(/[’‘`´ʻʼ]/g, "'")
    .replaceAll('\u00a0', ' ')
    .toLowerCase();
}
