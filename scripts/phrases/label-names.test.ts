import { expect, test } from 'vitest';
import type { Phrase } from './english';
import { findLabelNameFaults } from './label-names';

const LABELS = { Настройки: 'Settings', 'Экспорт и импорт': 'Export and import', Вывести: 'Withdraw' };

test.each([
  ['Курс — в «Настройках»', 'The rate is in “Settings”', ''],
  ['Копия: «Настройки» → «Экспорт и импорт»', 'The backup: “Settings” → “Backup”', 'which is "Export and import"'],
  ['Тема: Настройки → Оформление', 'The theme: Settings → Appearance', 'nothing on the screen is called so'],
  ['Нажмите «Колокольчик»', 'Press “Bell”', 'nothing on the screen is called so'],
  ['«Белые ночи», 1848', 'White Nights, 1848', ''],
  ['Имя: буквы, «_» и «API»', 'Name: letters, “_” and “API”', ''],
])('the names of buttons and pages in %s → %s are checked: %s', (russian, english, fault) => {
  const phrases = Object.entries({ ...LABELS, [russian]: english }).map(([russian, english]): Phrase => ({
    russian,
    english,
    area: 'common',
    place: '',
    uses: [],
  }));
  expect(findLabelNameFaults(phrases).join()).toMatch(fault ? new RegExp(`${fault}$`) : /^$/);
});
