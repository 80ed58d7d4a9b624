import { expect, test } from 'vitest';
import { findEnglishFaults } from './english-rules';
import { readDictionaryEntries, findPhrases } from './source-phrases';

test('finds phrases in calls, tables and keys, except those marked as not translated', () => {
  const { phrases, unreachable } = findPhrases(`
    const TYPES = { buy: 'Покупка', Продажа: 1 };
    T(\`Вывод\`); // Комментарий
    /** Names of the months. Not translated. */
    const a = 'План';
    /**
     * Not translated: the sheets of a workbook.
     */
    export const SHEETS = ['Доллар', { deep: 'Рубль' }];
    const row = [
      // Not translated
      'Лист',
      'Факт',
    ];
    if (/[а-я]/.test(x)) html\`<b>Доля</b>\`;
    const sum = \`\${n} штук\`;
  `);
  expect(phrases.map(({ text }) => text)).toEqual(['Покупка', 'Продажа', 'Вывод', 'План', 'Факт']);
  expect(phrases[0]?.line).toBe(2);
  expect(unreachable.map(({ text }) => text)).toEqual(['<b>Доля</b>', ' штук']);
});

test('reads the entries of a dictionary, a repeated one included', () => {
  expect(
    readDictionaryEntries(`export default { 'Да': 'Yes', 'Нет': 'No', 'Да': 'Yep' };`).map(({ text }) => text),
  ).toEqual(['Да', 'Нет', 'Да']);
});

test.each([
  ['цена ≈ {p} $', 'price ≈ ${p}'],
  ['Кошелёк {c}', '{c} wallet'],
  ['только для OKX', 'OKX only'],
  ['Ср. цена', 'Avg. price'],
  ['{n} шт.', '{n} pcs'],
  ['Как столбец «Доллар · Продажа» в вашем Excel', 'Like the «Доллар · Продажа» column in your Excel'],
  ['Индекс страха и жадности', 'Fear & Greed Index'],
  [' — сделки ', ' — trades '],
])('%s → %s follows the rules', (phrase, english) => {
  expect(findEnglishFaults(phrase, english)).toEqual([]);
});

test.each([
  ['Портфель', '', 'is empty'],
  ['{n} ч', 'hours', 'placeholders'],
  ['{a} из {b}', '{b} of {a}', 'placeholders'],
  ['Загрузка…', 'Loading...', 'three dots'],
  ['Загрузка…', 'Loading', 'must end with "…"'],
  ['Удалить?', 'Delete', 'must end with "?"'],
  ['Удалить', 'Delete.', 'the phrase lacks'],
  ['Удалить', 'delete', 'capital letter'],
  ['за сутки', 'In a day', 'small letter'],
  ['Папка «Новая»', 'Folder «New»', '«» quotes'],
  ['Папка', 'Папка', 'partly Russian'],
  ['{v} $', '{v} $', 'before the number'],
  ['Жирный', '<b>Bold</b>', 'markup'],
  ['Один', 'One\u00a0', 'ordinary one'],
  [' и ', 'and', 'space at its end'],
])('%s → %s breaks a rule', (phrase, english, message) => {
  expect(findEnglishFaults(phrase, english).join('; ')).toContain(message);
});
