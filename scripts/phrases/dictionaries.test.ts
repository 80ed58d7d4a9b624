import { describe, expect, test } from 'vitest';
import { hashPhrase } from '../../src/foundation/text/dictionary-key';
import { findDictionaryFaults } from './dictionary-rules';
import type { Phrase } from './english';
import { LANGUAGES } from './languages';
import type { Language } from './languages/language';
import { createTranslationTable } from './dictionary-plugin';
import { parsePo, type Translation, writePo } from './po';
import {
  findHashCollisions,
  findSharedTextFaults,
  listTranslatableTexts,
  updateTranslations,
} from './translatable-texts';

const phrase = (russian: string, english: string): Phrase => ({
  russian,
  english,
  area: 'common',
  place: '',
  uses: [],
});

function entry(english: string, text: string, russian = 'Фраза'): Translation {
  return { english, text, fuzzy: false, about: 'common', phrases: [russian] };
}

function rulesOf(code: string, own: Partial<Language> = {}): Language {
  const language = LANGUAGES[code];
  if (!language) throw new Error(`No rules for ${code}`);
  return { ...language, glossary: {}, exceptions: {}, ...own };
}

function broken(code: string, entries: Translation[], own?: Partial<Language>): string[] {
  return findDictionaryFaults(entries, entries, rulesOf(code, own)).map(({ rule, message }) => rule ?? message);
}

test.each([
  ['de', 'Sold {n} at {p}', 'Verkauft: {n}', 'placeholders'],
  ['de', 'Loading…', 'Lädt...', 'signs,endMark'],
  ['de', 'In − out ❤️', 'Ein − aus ❤', 'signs'],
  ['de', ' — trades ', '— Trades', 'spaces'],
  ['uk', 'price ≈ ${p}', 'ціна ≈ ${p}', 'signs'],
  ['uk', 'Minimum, $M', 'Мінімум, $ млн', 'signs'],
  ['de', 'Night, / a street', 'Nacht, eine Straße', 'verse'],
  ['de', 'Delete the category?', 'Kategorie löschen', 'endMark'],
  ['de', 'Above the chart.', 'Über dem Diagramm?', 'endMark'],
  ['de', 'Open “{n}”', '“{n}” öffnen', 'typography'],
  ['de', 'Saved. The copy is not sent yet.', 'Gespeichert. The copy is not sent yet.', 'translated'],
  ['es', 'Delete the category?', 'Eliminar la categoría?', 'endMark'],
  ['fr', 'Delete the category?', 'Supprimer la catégorie ?', 'typography'],
  ['pl', 'Delete', 'usuń', 'capital'],
  ['uk', 'Rate', 'Обмэн', 'alphabet'],
  ['kk', 'Time', 'Кезi', 'alphabet'],
  ['uz', 'Change', 'Oʼzgarish', 'typography'],
  ['ka', 'Sell', 'ᲒᲐᲧᲘᲓᲕᲐ', 'alphabet'],
  ['hy', 'The copy was sent to the server.', 'Պատճենն ուղարկված է:', 'endMark,typography'],
  ['zh', 'The copy was sent to the server.', '副本已发送.', 'endMark'],

  ['zh', 'price ≈ ${p}', '价格 ≈ ${p}', ''],
  ['zh', 'Q{q} {y}', '{y} 年第 {q} 季度', ''],
  ['de', 'a trade', 'Trade', ''],
  ['fr', 'Delete “{n}”?', 'Supprimer «\u00a0{n}\u00a0»\u00a0?', ''],
  ['uk', '{n} d', '{n} дн.', ''],
  ['kk', '{a} of {b}', '{a} / {b}', ''],
  ['kk', 'only for OKX', 'OKX-ке ғана', ''],
  ['hy', 'Delete the category?', 'Ջնջե՞լ կատեգորիան', ''],
  ['pl', 'The sheet «Состав»', 'Arkusz „Состав”', ''],
])('%s: "%s" translated as "%s" breaks the rules [%s]', (code, english, text, rules) => {
  expect(broken(code, [entry(english, text)]).join()).toBe(rules);
});

const long = (word: string): string => `${word} is kept on this device until the server has taken the copy`;
const kept = (word: string): string => `${word} bleibt auf diesem Gerät, bis der Server die Kopie hat`;
const hint = (text: string): Translation => entry('Look in “Settings”', text, 'Ищите в «Настройки»');
const button = (text: string): Translation => entry('Settings', text, 'Настройки');

describe('a whole dictionary', () => {
  test('a text that was left in Russian is found', () => {
    const russian = 'Копия не дошла до сервера';
    expect(broken('kk', [entry('The copy was lost', russian, russian)])).toEqual(['translated']);
  });

  test('a translation that lacks half of its text, and one that belongs to another entry, are found', () => {
    const good = [entry(long('The diary'), kept('Das Tagebuch')), entry(long('The plan'), kept('Der Plan'))];
    expect(broken('de', [...good, entry(long('The note'), 'Die Notiz bleibt')])).toEqual(['length']);
    expect(broken('de', [...good, entry(long('The note'), kept('Der Plan'))])).toEqual(['twin']);
  });

  test('a button or page that a text names must have its real name, which may have another ending in some languages', () => {
    expect(broken('de', [button('Einstellungen'), hint('Siehe „Optionen“')])).toEqual(['button']);
    expect(broken('pl', [button('Ustawienia'), hint('Szukaj w „Ustawieniach”')])).toEqual([]);
    const way = entry('Menu → Settings', 'Menü → Optionen', 'Меню → Настройки');
    expect(broken('de', [button('Einstellungen'), way])).toEqual(['button']);
  });

  test('the glossary’s translations are required; an exception applies to one rule only and must still be needed', () => {
    expect(broken('de', [entry('Fee', 'Kosten')], { glossary: { Fee: 'Gebühr' } })).toHaveLength(1);
    const exceptions = { capital: ['Fee…'] };
    expect(broken('pl', [entry('Fee…', 'prowizja')], { exceptions })).toEqual(['signs']);
    expect(broken('pl', [entry('Fee…', 'Prowizja…')], { exceptions })).toEqual(['needs no exception from "capital"']);
  });

  test('missing, fuzzy and stale entries fail', () => {
    const texts = [entry('Fee', ''), entry('Plan', '')];
    const entries = [{ ...entry('Plan', 'Plan'), fuzzy: true }, entry('Gone', 'Weg')];
    expect(findDictionaryFaults(texts, entries, rulesOf('de')).map(({ english }) => english)).toEqual([
      'Gone',
      'Fee',
      'Plan',
    ]);
  });
});

describe('the texts to translate', () => {
  const phrases = [phrase('Доля', 'Share'), phrase('Поделиться', 'Share'), phrase('Курс {n}', 'The rate {n}')];
  const shared = { Share: ['Поделиться'] };
  const translated = updateTranslations(listTranslatableTexts(phrases, shared), []).map((one, i) => ({
    ...one,
    text: `text ${i}`,
    remark: 'Checked',
  }));

  test('a separate meaning is stored with its phrase; a reworded text keeps its translation, but the app doesn’t show it', () => {
    const reworded = listTranslatableTexts(
      [...phrases.slice(0, 2), phrase('Курс {n}', 'Rate {n}'), phrase('План', 'Plan')],
      shared,
    );
    const file = writePo('de', updateTranslations(reworded, parsePo(writePo('de', translated))));
    expect(file).toContain(
      '# Checked\n#. common: label\n#. ru: Курс {n}\n#, fuzzy, python-brace-format\nmsgid "Rate {n}"\nmsgstr "text 2"',
    );
    expect(file).not.toContain('The rate');
    expect(createTranslationTable(file)).toEqual({
      [hashPhrase('Share')]: 'text 0',
      [hashPhrase('Поделиться\u0004Share')]: 'text 1',
    });
  });

  test('phrases that share an English text must be listed correctly', () => {
    expect(findSharedTextFaults(phrases, shared)).toEqual([]);
    const lists: Record<string, string[]>[] = [
      {},
      { Share: ['Акция'] },
      { Share: ['Доля', 'Поделиться'] },
      { ...shared, Buy: [] },
    ];
    expect(lists.map((list) => findSharedTextFaults(phrases, list).length)).toEqual([1, 1, 1, 1]);
  });

  test('two texts with one hash are refused', () => {
    expect(findHashCollisions([phrase('А', 'costarring'), phrase('Б', 'liquid')])).toHaveLength(1);
  });
});
