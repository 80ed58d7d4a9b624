/**
 * Converts to capitals by the rules of the language. Azerbaijani writes i as İ. Georgian text stays as it is, because
 * Georgian is written without capitals, although Unicode has them.
 */

export function toLocalizedUpperCase(text: string, language: string): string {
  return language === 'ka' ? text : text.toLocaleUpperCase(language);
}

export function capitalizeFirstLetter(text: string, language: string): string {
  return toLocalizedUpperCase(text.charAt(0), language) + text.slice(1);
}

/**
 * Changes only the first letter to lower case, for a label inside a sentence. German nouns later in the label keep
 * their capitals.
 */
export function lowercaseFirstLetter(text: string, language: string): string {
  return text.charAt(0).toLocaleLowerCase(language) + text.slice(1);
}

/**
 * Not translated: letters that many keyboards lack, each with the letters that people type instead. `normalize` doesn't
 * replace them, because Unicode doesn't treat them as a base letter with an accent.
 */
const REPLACEMENT_LETTERS = new Map(
  'ł=l ø=o đ=d ı=i ə=e ß=ss æ=ae œ=oe і=и є=е ґ=г ә=а ғ=г қ=к ң=н ө=о ү=у ұ=у һ=х ҳ=х ҷ=ч և=եվ'
    .split(' ')
    .map((pair) => pair.split('=') as [string, string]),
);
const REPLACED_LETTERS = new RegExp(`[${[...REPLACEMENT_LETTERS.keys()].join('')}]`, 'g');

/**
 * Prepares a text for comparison in searches: ignores capitals, accents and apostrophes, so that "jezyk" finds "Język".
 */
export function normalizeForSearch(text: string): string {
  return (
    text
      .toLowerCase()
      .normalize('NFD')
      // Unicode splits "й" into "и" and an accent, but every Cyrillic keyboard has "й", so it stays a letter of its
      // own.
      .replace(/и\u0306/g, (letter) => letter.normalize('NFC'))
      .replace(/[\p{Mark}'’‘`´ʻʼ]+/gu, '')
      .replace(REPLACED_LETTERS, (letter) => REPLACEMENT_LETTERS.get(letter) ?? letter)
      .replaceAll('\u00a0', ' ')
  );
}
