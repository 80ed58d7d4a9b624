/**
 * Lists the languages of the app with their names and locales. Also chooses the language of texts that exist in
 * Russian, English and Chinese only.
 */

interface Language {
  name: string;
  /** The locale for dates and for the page's `lang` attribute. */
  locale: string;
  /**
   * The language in which users of this language get the app server's e-mails and news, which exist in Russian, English
   * and Chinese only.
   */
  server: 'ru' | 'en' | 'zh';
  /**
   * The mark between thousands in typed and pasted numbers, besides spaces. With a point, "1.500" means fifteen
   * hundred.
   */
  group: ',' | '.' | ' ';
  /** The abbreviation of a thousand millions. Where a "billion" is a million millions, it isn't "B". */
  billion: string;
  isCyrillic: boolean;
}

/** Not translated: the languages of the app, each with its name in that language. */
const ROWS = [
  ['ru', { name: 'Русский', locale: 'ru-RU', server: 'ru', group: ' ', billion: 'B', isCyrillic: true }],
  ['en', { name: 'English', locale: 'en-US', server: 'en', group: ',', billion: 'B', isCyrillic: false }],
  ['zh', { name: '中文', locale: 'zh-CN', server: 'zh', group: ',', billion: 'B', isCyrillic: false }],
  ['uk', { name: 'Українська', locale: 'uk-UA', server: 'en', group: ' ', billion: 'B', isCyrillic: true }],
  ['be', { name: 'Беларуская', locale: 'be-BY', server: 'ru', group: ' ', billion: 'B', isCyrillic: true }],
  ['kk', { name: 'Қазақша', locale: 'kk-KZ', server: 'ru', group: ' ', billion: 'B', isCyrillic: true }],
  ['uz', { name: 'Oʻzbekcha', locale: 'uz-Latn-UZ', server: 'ru', group: ' ', billion: 'B', isCyrillic: false }],
  ['ky', { name: 'Кыргызча', locale: 'ky-KG', server: 'ru', group: ' ', billion: 'B', isCyrillic: true }],
  ['tg', { name: 'Тоҷикӣ', locale: 'tg-TJ', server: 'ru', group: ' ', billion: 'B', isCyrillic: true }],
  ['hy', { name: 'Հայերեն', locale: 'hy-AM', server: 'en', group: ' ', billion: 'B', isCyrillic: false }],
  ['az', { name: 'Azərbaycanca', locale: 'az-Latn-AZ', server: 'en', group: '.', billion: 'B', isCyrillic: false }],
  ['ka', { name: 'ქართული', locale: 'ka-GE', server: 'en', group: ' ', billion: 'B', isCyrillic: false }],
  ['de', { name: 'Deutsch', locale: 'de-DE', server: 'en', group: '.', billion: 'Mrd', isCyrillic: false }],
  ['fr', { name: 'Français', locale: 'fr-FR', server: 'en', group: ' ', billion: 'Md', isCyrillic: false }],
  ['es', { name: 'Español', locale: 'es-ES', server: 'en', group: '.', billion: 'mM', isCyrillic: false }],
  ['it', { name: 'Italiano', locale: 'it-IT', server: 'en', group: '.', billion: 'Mld', isCyrillic: false }],
  ['pt', { name: 'Português', locale: 'pt-PT', server: 'en', group: '.', billion: 'mM', isCyrillic: false }],
  ['pl', { name: 'Polski', locale: 'pl-PL', server: 'en', group: ' ', billion: 'mld', isCyrillic: false }],
] as const satisfies readonly (readonly [code: string, language: Language])[];

/**
 * The codes of all languages. A table that is typed with these codes doesn't compile until it has a row for a new
 * language.
 */
export type LanguageCode = (typeof ROWS)[number][0];

const LANGUAGES = new Map<string, Language>(ROWS);

const BUILT_IN = ['ru', 'en', 'zh'];

/** The code and own name of each language, in the order of the language menu. */
export const LANGUAGE_NAMES: readonly (readonly [code: string, name: string])[] = [...LANGUAGES].map(
  ([code, language]) => [code, language.name],
);

/** Languages whose dictionary is a separate file, loaded when the language is chosen. */
export const LAZILY_LOADED_LANGUAGES: readonly string[] = [...LANGUAGES.keys()].filter(
  (code) => !BUILT_IN.includes(code),
);

export const LOCALE_BY_LANGUAGE: Readonly<Record<string, string>> = Object.assign(
  Object.create(null),
  Object.fromEntries([...LANGUAGES].map(([code, language]) => [code, language.locale])),
);

export function isKnownLanguage(code: string): boolean {
  return LANGUAGES.has(code);
}

/** Returns the row of a language; undefined for an unknown code. */
export function findLanguage(code: string): Language | undefined {
  return LANGUAGES.get(code);
}

/**
 * Chooses the language for texts that exist in Russian, English and Chinese only. Every other language gets English.
 */
export function getBuiltInLanguage(languageCode: string): 'ru' | 'en' | 'zh' {
  return languageCode === 'ru' || languageCode === 'zh' ? languageCode : 'en';
}

/**
 * Chooses the language of the app server's e-mails and news, which exist in Russian, English and Chinese only. Some
 * other languages get Russian (`server` in `ROWS`), the rest English.
 */
export function getServerLanguage(languageCode: string): 'ru' | 'en' | 'zh' {
  return LANGUAGES.get(languageCode)?.server ?? 'en';
}

/** The page's `lang` attribute: the locale without script and region, except for Chinese. */
export function getHtmlLang(languageCode: string): string {
  return languageCode === 'zh'
    ? 'zh-CN'
    : ((LOCALE_BY_LANGUAGE[languageCode] ?? languageCode).split('-')[0] ?? languageCode);
}
