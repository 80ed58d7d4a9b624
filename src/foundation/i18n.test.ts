// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import '../lang/en';
import { i18n, getPluralForm, translateWithMarkup, T } from './i18n';
import { html } from './text/markup';

/**
 * The type without null, so that the mocks below must match the real signature.
 */
type ReadFile = NonNullable<typeof i18n.readFile>;

// All tests share one `i18n` object, and a loaded dictionary stays in it. Resetting the language
// doesn't unload anything, so each loading test uses a language of its own: `load` would return at
// once for one that is already there.
afterEach(() => i18n.set('ru'));

test('a phrase is translated, or returned as it is when there is no translation', () => {
  expect(T('Портфель')).toBe('Портфель');
  i18n.set('en');
  // Unknown phrases come back unchanged, including their spaces. "constructor" and "__proto__"
  // would find inherited properties if the dictionaries had a prototype.
  expect([T('Портфель'), T(' моё '), T('constructor'), T('__proto__'), T('')]).toEqual([
    'Portfolio',
    ' моё ',
    'constructor',
    '__proto__',
    '',
  ]);
  i18n.set('xx');
  expect([i18n.lang, T('Портфель')]).toEqual(['ru', 'Портфель']);
});

test('placeholders are replaced by their values once, and stay when there is no value', () => {
  // 0 is a value and is shown, while null and undefined leave the placeholder. The value "{n}"
  // isn't filled in again, because the text is replaced in a single pass.
  const values = [{ n: 5 }, { n: 0 }, { n: '{n}' }, { n: null }, {}, undefined];
  expect(values.map((value) => T('{n} мин назад', value))).toEqual([
    '5 мин назад',
    '0 мин назад',
    '{n} мин назад',
    '{n} мин назад',
    '{n} мин назад',
    '{n} мин назад',
  ]);
  expect(T('{constructor}', {})).toBe('{constructor}');
  // Splitting at the placeholders puts their names at the odd positions: "<", "v", "> за ", "x",
  // "". Plain pieces are escaped, but the markup for `v` must not be escaped a second time.
  expect(String(translateWithMarkup('<{v}> за {x}', { v: html`<b>${'a<b'}</b>` }))).toBe(
    '&lt;<b>a&lt;b</b>&gt; за {x}',
  );
});

test('a Russian noun takes the plural form for its count, and nouns inside inserted values stay as they are', () => {
  // 11 and 12 take the form of 5, whereas 21 takes that of 1. A count may also be a formatted
  // string: the no-break space in "1 002" isn't matched by the pattern below, which cuts off
  // everything up to the last ordinary space.
  const counts = [0, 1, 2, 5, 11, 12, 21, 104, '1\u00a0002', '—'];
  expect(counts.map((n) => T('{n} категорий', { n }).replace(/^.* /, ''))).toEqual(
    'категорий категория категории категорий категорий категорий категория категории категории категорий'.split(' '),
  );
  // `d` contains a noun in a form that doesn't fit its 2. It must stay so, because nouns are
  // inflected in the phrase before the values are inserted.
  const values = { d: '2 операций', n: 2, o: 1, t: 'сейчас' };
  expect([
    T('Текущие данные будут заменены копией от {d} ({n} дней, {o} операций).', values),
    T('Самый выгодный курс среди обменников от {n} отзывов · {t}', values),
  ]).toEqual([
    'Текущие данные будут заменены копией от 2 операций (2 дня, 1 операция).',
    'Самый выгодный курс среди обменников от 2 отзывов · сейчас',
  ]);
});

/**
 * 22 and 25 are included because Russian and Polish choose the form by more than "one or many": 22
 * goes with 2, and 25 with 7.
 */
const counted = (): string[] => [1, 2, 7, 22, 25].map((n) => getPluralForm(n, 'операций'));

test('a noun shown apart from its number takes the right plural form in every language', async () => {
  expect(counted()).toEqual(['операция', 'операции', 'операций', 'операции', 'операций']);
  i18n.set('en');
  expect(counted()).toEqual(['operation', ...Array.from({ length: 4 }, () => 'operations')]);
  // The key is the hash of the English entry with both its forms, not of the Russian noun. For 7
  // and 25 the plural rule is neither "one" nor "few", so the last form, "operacji", is used.
  i18n.readFile = async () => ({ [i18n.hash('operation|operations')]: 'operacja|operacje|operacji' });
  i18n.set('pl');
  // `set` has already started loading, and this call waits for the same promise. `readFile` must
  // therefore be assigned before `set`.
  await i18n.load('pl');
  expect(counted()).toEqual(['operacja', 'operacje', 'operacji', 'operacje', 'operacji']);
});

test('another language is loaded once, and English is shown until then and for missing texts', async () => {
  // "Buy" is the English text of two Russian phrases, so a single entry translates both.
  // "Портфель" has no German text here and falls back to English.
  const readFile = vi.fn<ReadFile>(async () => ({ [i18n.hash('Buy')]: 'Kauf' }));
  const onLoad = vi.fn<(code: string) => void>();
  Object.assign(i18n, { readFile, onLoad });
  i18n.set('de');
  expect([T('Покупка'), document.documentElement.lang]).toEqual(['Buy', 'de']);
  // Together with the call inside `set`, three requests share one pending promise, and the file is
  // read once.
  expect(await Promise.all([i18n.load('de'), i18n.load('de')])).toEqual([true, true]);
  expect([T('Покупка'), T('Купить'), T('Портфель')]).toEqual(['Kauf', 'Kauf', 'Portfolio']);
  expect([readFile.mock.calls.length, onLoad.mock.calls]).toEqual([1, [['de']]]);
});

test('phrases with the same English text can have different translations, and i18n.wording changes when a language is loaded', async () => {
  // The longer key joins the Russian phrase and its English text with U+0004. It takes precedence
  // over the plain hash, so only "Поделиться" becomes "Condividi".
  const texts = { [i18n.hash('Share')]: 'Quota', [i18n.hash('Поделиться\u0004Share')]: 'Condividi' };
  Object.assign(i18n, { readFile: async () => texts, onLoad: null });
  i18n.set('it');
  // Read after `set`, so the language part is already "it" and only the number of arrivals can
  // make a difference.
  const before = i18n.wording;
  await i18n.load('it');
  expect([T('Доля'), T('Поделиться')]).toEqual(['Quota', 'Condividi']);
  expect(i18n.wording).not.toBe(before);
});

test('a dictionary that failed to load is requested again the next time', async () => {
  const readFile = vi.fn<ReadFile>().mockRejectedValue(new Error('offline'));
  vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  Object.assign(i18n, { readFile, onLoad: null });
  // A failure is caught and reported as false. The pending promise is removed as well; if it
  // stayed, the second call would get the old result without a new request.
  expect([await i18n.load('fr'), await i18n.load('fr')]).toEqual([false, false]);
  expect(readFile).toHaveBeenCalledTimes(2);
});

test('phrases have fixed hashes, and each language has a code for the server, for hand-written texts and for the page', () => {
  // Dictionary files are keyed by these hashes, so a different hash function would leave their
  // translations unfound.
  expect(['linked', 'Saving…', ''].map(i18n.hash)).toEqual(['7fce9580', '74119e7f', '811c9dc5']);
  expect([i18n.serverLang('kk'), i18n.serverLang('de'), i18n.base('uk'), i18n.base('zh')]).toEqual([
    'ru',
    'en',
    'en',
    'zh',
  ]);
  i18n.set('uz');
  expect(document.documentElement.lang).toBe('uz');
  i18n.set('zh');
  expect(document.documentElement.lang).toBe('zh-CN');
});

test('names of months and weekdays come from the platform, or from the app when the platform lacks the language', () => {
  // The lists begin with January and with Sunday ("So").
  expect([i18n.names('MONTHS', 'de')[0], i18n.names('WEEKDAYS', 'de')[0], i18n.names('MONTHS_NOM', 'fr')[0]]).toEqual([
    'Januar',
    'So',
    'Janvier',
  ]);
  // The real constructor is kept because the stub replaces the whole `Intl` object. The stub
  // answers in English for every language, as a platform without the requested one might. It must
  // be a `function`, since an arrow function can't be called with `new`.
  const DateTimeFormat = Intl.DateTimeFormat;
  vi.stubGlobal('Intl', {
    DateTimeFormat: function () {
      return new DateTimeFormat('en', { month: 'long' });
    },
  });
  // Belarusian, Kazakh and Georgian names come from the app's own lists. Italian takes whatever
  // the platform returns, here the English "January".
  expect([
    i18n.names('MONTHS_AXIS', 'be')[4],
    i18n.names('MONTHS_NOM', 'kk')[0],
    i18n.names('MONTHS_NOM', 'ka')[0],
    i18n.names('MONTHS', 'it')[0],
  ]).toEqual(['май', 'Қаңтар', 'იანვარი', 'January']);
  vi.unstubAllGlobals();
});
