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
}

/** Not translated: the languages of the app, each with its name in that language. */
const ROWS = [
  ['ru', { name: 'Русский', locale: 'ru-RU', server: 'ru' }],
  ['en', { name: 'English', locale: 'en-US', server: 'en' }],
  ['zh', { name: '中文', locale: 'zh-CN', server: 'zh' }],
  ['uk', { name: 'Українська', locale: 'uk-UA', server: 'en' }],
  ['be', { name: 'Беларуская', locale: 'be-BY', server: 'ru' }],
  ['kk', { name: 'Қазақша', locale: 'kk-KZ', server: 'ru' }],
  ['uz', { name: 'Oʻzbekcha', locale: 'uz-Latn-UZ', server: 'ru' }],
  ['ky', { name: 'Кыргызча', locale: 'ky-KG', server: 'ru' }],
  ['tg', { name: 'Тоҷикӣ', locale: 'tg-TJ', server: 'ru' }],
  ['hy', { name: 'Հայերեն', locale: 'hy-AM', server: 'en' }],
  ['az', { name: 'Azərbaycanca', locale: 'az-Latn-AZ', server: 'en' }],
  ['ka', { name: 'ქართული', locale: 'ka-GE', server: 'en' }],
  ['de', { name: 'Deutsch', locale: 'de-DE', server: 'en' }],
  ['fr', { name: 'Français', locale: 'fr-FR', server: 'en' }],
  ['es', { name: 'Español', locale: 'es-ES', server: 'en' }],
  ['it', { name: 'Italiano', locale: 'it-IT', server: 'en' }],
  ['pt', { name: 'Português', locale: 'pt-PT', server: 'en' }],
  ['pl', { name: 'Polski', locale: 'pl-PL', server: 'en' }],
] as const satisfies readonly (readonly [code: string, language: Language])[];

/**
 * The codes of all languages. A table that is typed with these codes doesn't compile until it has a row for a new
 * language.
 */
export type LanguageCode = (typeof ROWS)[number][0];

const LANGUAGES = new Map<string, Language>(ROWS);

const BUILT_IN = ['ru', 'en', 'zh'];

/** The code and own name of each language, in the order of the language menu. */
export const LANGS: readonly (readonly [code: string, name: string])[] = [...LANGUAGES].map(([code, language]) => [
  code,
  language.name,
]);

/** Languages whose dictionary is a separate file, loaded when the language is chosen. */
export const LAZY: readonly string[] = [...LANGUAGES.keys()].filter((code) => !BUILT_IN.includes(code));

export const LOCALE: Readonly<Record<string, string>> = Object.assign(
  Object.create(null),
  Object.fromEntries([...LANGUAGES].map(([code, language]) => [code, language.locale])),
);

export function known(code: string): boolean {
  return LANGUAGES.has(code);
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
  return languageCode === 'zh' ? 'zh-CN' : ((LOCALE[languageCode] ?? languageCode).split('-')[0] ?? languageCode);
}
