import { afterEach, expect, test, vi } from 'vitest';
import '../../lang/en';
import { type DateStyle, formatDate, formatDateWithYearUnlessCurrent, formatRelativeTime } from './date-text';
import { i18n } from '../i18n';
import { QZ } from '../qz';

afterEach(() => {
  i18n.set('ru');
  vi.useRealTimers();
});

test.each<[string, Partial<Record<DateStyle, string>>]>([
  [
    'ru',
    {
      short: '5 фев',
      num: '05.02.24',
      numfull: '05.02.2024',
      month: 'Февраль 2024',
      since: 'февраля 2024',
      long: '5 февраля 2024',
    },
  ],
  [
    'en',
    {
      short: 'Feb 5',
      num: '02/05/24',
      numfull: '02/05/2024',
      month: 'February 2024',
      since: 'February 2024',
      long: 'February 5, 2024',
    },
  ],
  [
    'zh',
    {
      short: '2月5日',
      num: '24/02/05',
      numfull: '2024/02/05',
      month: '2024年2月',
      since: '2024年2月',
      long: '2024年2月5日',
    },
  ],
  [
    'de',
    {
      short: '5. Feb.',
      num: '05.02.24',
      numfull: '05.02.2024',
      month: 'Februar 2024',
      since: 'Februar 2024',
      long: '5. Februar 2024',
    },
  ],
  ['ky', { numfull: '05.02.2024' }],
])('a date is written in each style in %s', (lang, texts) => {
  i18n.set(lang);
  for (const [style, text] of Object.entries(texts)) expect(formatDate('2024-02-05', style as DateStyle)).toBe(text);
  expect(formatDate(null)).toBe('');
});

test.each([
  ['ru', '1 янв', '10.12.2026'],
  ['en', 'Jan 1', 'Dec 10, 2026'],
  ['zh', '1月1日', '2026/12/10'],
])('a brief date has its year unless that is the current one: %s', (lang, thisYear, lastYear) => {
  vi.useFakeTimers({ now: new Date(2027, 0, 1, 12) });
  i18n.set(lang);
  expect(['2027-01-01', '2026-12-10'].map(formatDateWithYearUnlessCurrent)).toEqual([thisYear, lastYear]);
});

function ago(seconds: number): string {
  return formatRelativeTime(Date.now() - seconds * 1000);
}

test('formatRelativeTime writes how long ago a moment was', () => {
  vi.useFakeTimers({ now: new Date(2024, 5, 10, 12) });
  expect([-60, 4, 59, 90, 3569, 3570, 84_540, 84_600].map(ago)).toEqual([
    'только что',
    'только что',
    '59 сек назад',
    '2 мин назад',
    '59 мин назад',
    '1 ч назад',
    '23 ч назад',
    '9 июн',
  ]);
  i18n.set('en');
  expect(ago(90)).toBe('2 min ago');
});

test('formatRelativeTime writes the date of the chosen time zone', () => {
  const { engine } = QZ;
  Object.assign(QZ, { engine: { get: () => ({ settings: { tz: 'Asia/Tokyo' } }) } });
  expect(formatRelativeTime(Date.UTC(2024, 5, 8, 20))).toBe('9 июн');
  QZ.engine = engine;
});
