/** Capitals by a language's own rules: Azerbaijani writes i as İ, and Georgian has capitals in Unicode only. */

export function toLocalizedUpperCase(text: string, lang: string): string {
  return lang === 'ka' ? text : text.toLocaleUpperCase(lang);
}

export function capitalizeFirstLetter(text: string, lang: string): string {
  return toLocalizedUpperCase(text.charAt(0), lang) + text.slice(1);
}

/** For a label within a sentence: German keeps the capitals of the nouns after the first word. */
export function lowercaseFirstLetter(text: string, lang: string): string {
  return text.charAt(0).toLocaleLowerCase(lang) + text.slice(1);
}

/** As written: a letter, and what people type who lack it. Unicode doesn't know these as others with a mark. */
const PLAIN = new Map(
  'ł=l ø=o đ=d ı=i ə=e ß=ss æ=ae œ=oe і=и є=е ґ=г ә=а ғ=г қ=к ң=н ө=о ү=у ұ=у һ=х ҳ=х ҷ=ч և=եվ'
    .split(' ')
    .map((pair) => pair.split('=') as [string, string]),
);
const LACKED = new RegExp(`[${[...PLAIN.keys()].join('')}]`, 'g');

/** As every search compares texts: capitals, marks and apostrophes don't matter, so "jezyk" finds "Język". */
export function normalizeForSearch(text: string): string {
  return (
    text
      .toLowerCase()
      .normalize('NFD')
      // "й" is "и" with a mark to Unicode, but every Cyrillic keyboard has it.
      .replace(/и\u0306/g, (letter) => letter.normalize('NFC'))
      .replace(/[\p{Mark}'’‘`´ʻʼ]+/gu, '')
      .replace(LACKED, (letter) => PLAIN.get(letter) ?? letter)
      .replaceAll('\u00a0', ' ')
  );
}
