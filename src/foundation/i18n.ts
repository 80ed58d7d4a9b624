/**
 * Translates the texts of the app. The Russian phrase in the code is the key of its translations.
 *
 * - A phrase is a whole sentence with placeholders. For "{n} активов" the other Russian forms of the noun are in
 * `text/russian-plurals.ts`. A noun without its number goes through `getPluralForm`.
 * - Even two texts that the code only joins need a phrase, such as `T('{a}: {b}')`, because some languages write the
 * colon differently.
 * - An English text that translates several phrases is listed in `src/lang/shared.ts`.
 * - If rendered markup is cached, the cache key must contain `i18n.wording`. Otherwise the old texts would stay after a
 * translation has been loaded.
 */
import { inflectRussianNouns, getRussianNounForm } from './text/russian-plurals';
import { hashPhrase, addTranslationContext } from './text/dictionary-key';
import {
  getBuiltInLanguage,
  isKnownLanguage,
  LANGUAGE_NAMES,
  LAZILY_LOADED_LANGUAGES,
  LOCALE_BY_LANGUAGE,
  getHtmlLang,
  getServerLanguage,
} from './text/languages';
import { html, type Markup, type MarkupPart } from './text/markup';
import {
  FALLBACK_CALENDAR_NAMES,
  CALENDAR_NAMES,
  type CalendarNameKind,
  getCalendarNames,
  hasIntlDateSupport,
} from './text/month-names';
import { QZ } from './qz';

/**
 * Maps a Russian phrase, or the hash of an English text, to its translation. Has no prototype, so that a phrase such as
 * "constructor" isn't found by accident.
 */
type Dictionary = Record<string, string>;
export type TranslationValues = Readonly<Record<string, string | number | null | undefined>>;

const PLACEHOLDER = /\{([A-Za-z0-9_]+)\}/g;

function createDictionary(): Dictionary {
  return Object.create(null) as Dictionary;
}

const state = { lang: 'ru', arrivals: 0 };
const dict: Record<string, Dictionary> = Object.assign(Object.create(null), {
  en: createDictionary(),
  zh: createDictionary(),
});
const byHash: Record<string, Dictionary> = Object.create(null);
const pendingLoads = new Map<string, Promise<boolean>>();

function translate(phrase: string, values?: Readonly<Record<string, unknown>>): string {
  if (state.lang === 'ru') return values ? inflectRussianNouns(phrase, values) : phrase;
  return dict[state.lang]?.[phrase] ?? dict['en']?.[phrase] ?? phrase;
}

/**
 * Translates a Russian phrase into the current language and fills in its placeholders. If a placeholder's value is
 * missing, the placeholder stays as written.
 */
export function T(phrase: string, values?: TranslationValues): string {
  const text = translate(phrase, values);
  if (!values) return text;
  return text.replace(PLACEHOLDER, (whole, name: string) => {
    const value = Object.hasOwn(values, name) ? values[name] : null;
    return value == null ? whole : String(value);
  });
}

/**
 * Returns the phrase to pass to `T` for a Russian word with two meanings. In Russian this is the word itself. In other
 * languages it is the unambiguous phrase, which has its own translation.
 */
export function choosePhraseForAmbiguousWord(russianWord: string, unambiguousPhrase: string): string {
  return state.lang === 'ru' ? russianWord : unambiguousPhrase;
}

/**
 * Returns a noun in the form that the number requires, but not the number itself. The noun's translation lists its
 * forms: "operation|operations" in English, or "operacja|operacje|operacji" in Polish, for one, two and five things.
 */
export function getPluralForm(count: number, noun: string): string {
  if (state.lang === 'ru') return getRussianNounForm(count, noun);
  const forms = translate(noun).split('|');
  const form = new Intl.PluralRules(LOCALE_BY_LANGUAGE[state.lang]).select(count);
  return forms[['one', 'few'].indexOf(form)] ?? forms.at(-1) ?? noun;
}

/** Appends the reason of an error to a message. The colon is translated, because languages write it differently. */
export function appendReason(message: string, reason: string | null | undefined): string {
  return reason ? T('{a}: {b}', { a: message, b: reason }) : message;
}

/**
 * Like `T`, for placeholder values that are markup, such as a bold amount or a link. Russian nouns aren't adapted to a
 * number here.
 */
export function translateWithMarkup(phrase: string, values: Readonly<Record<string, MarkupPart>>): Markup {
  const pieces = translate(phrase).split(PLACEHOLDER);
  const filled = pieces.map((piece, i) => {
    if (i % 2 === 0) return piece;
    const value = Object.hasOwn(values, piece) ? values[piece] : null;
    return value ?? `{${piece}}`;
  });
  return html`${filled}`;
}

function add(code: string, texts: Readonly<Record<string, string>>): void {
  dict[code] = Object.assign(dict[code] ?? createDictionary(), texts);
}

/**
 * Adds translations of a language. Their keys are hashes of the English texts, so a translation is no longer used once
 * its English text has changed. Several Russian phrases can have the same English text. A translation for only one of
 * these phrases has the hash of the phrase and the English text as its key.
 */
function addHashed(code: string, texts: Readonly<Record<string, string>>): void {
  const merged = Object.assign(byHash[code] ?? createDictionary(), texts);
  byHash[code] = merged;
  const hashes = new Map<string, string>();
  const fresh = createDictionary();
  for (const [phrase, english] of Object.entries(dict['en'] ?? {})) {
    const key = hashes.get(english) ?? hashPhrase(english);
    hashes.set(english, key);
    const text = merged[hashPhrase(addTranslationContext(phrase, english))] ?? merged[key];
    if (text != null) fresh[phrase] = text;
  }
  dict[code] = fresh;
}

/**
 * Must be called when the texts or the font of a language have been loaded. The page is rendered again if it is shown
 * in this language.
 */
function arrived(code: string): void {
  state.arrivals++;
  if (state.lang !== code) return;
  try {
    i18n.onLoad?.(code);
  } catch (error) {
    console.error('language', error);
  }
}

async function loadDictionary(code: string): Promise<boolean> {
  try {
    const texts = await i18n.readFile?.(code);
    if (texts) addHashed(code, texts);
  } catch (error) {
    console.warn(`dictionary ${code}`, error);
  }
  pendingLoads.delete(code);
  const there = dict[code] !== undefined;
  if (there) arrived(code);
  return there;
}

function load(code: string): Promise<boolean> {
  if (!LAZILY_LOADED_LANGUAGES.includes(code) || dict[code]) return Promise.resolve(true);
  if (typeof document === 'undefined') return Promise.resolve(false);
  const current = pendingLoads.get(code) ?? loadDictionary(code);
  pendingLoads.set(code, current);
  return current;
}

function set(code: string): void {
  state.lang = isKnownLanguage(code) ? code : 'ru';
  if (typeof document !== 'undefined') document.documentElement.lang = getHtmlLang(state.lang);
  void load(state.lang);
}

export const i18n = {
  /** Called when the texts or the font of the current language have been loaded. The app's shell sets this function. */
  onLoad: null as ((code: string) => void) | null,
  /** Loads the dictionary of a language that isn't built into the app. `src/lang/` sets this function. */
  readFile: null as ((code: string) => Promise<Readonly<Record<string, string>> | undefined>) | null,
  get lang(): string {
    return state.lang;
  },
  /**
   * Part of the cache key for rendered texts. Its value changes with the language, and whenever translations or a font
   * have been loaded.
   */
  get wording(): string {
    return `${state.lang} ${state.arrivals}`;
  },
  LANGS: LANGUAGE_NAMES,
  LAZY: LAZILY_LOADED_LANGUAGES,
  LOCALE: LOCALE_BY_LANGUAGE,
  FALLBACK: FALLBACK_CALENDAR_NAMES,
  ...CALENDAR_NAMES,
  dict,
  byHash,
  set,
  load,
  arrived,
  add,
  addHashed,
  hash: hashPhrase,
  known: isKnownLanguage,
  base: (code = state.lang) => getBuiltInLanguage(code),
  serverLang: (code = state.lang) => getServerLanguage(code),
  intlLang: (code = state.lang) => hasIntlDateSupport(code),
  names: (kind: CalendarNameKind, code = state.lang) => getCalendarNames(kind, code),
};

QZ.i18n = i18n;
QZ.T = T;
Object.assign(globalThis, { T });
