import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import '../../lang/en';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { createDiary } from '../../diary/fixture';
import { i18n } from '../../foundation/i18n';
import { computeTimeLabels } from './time-axis';
import { chooseTimeLabelStep } from './time-steps';
import { formatCrosshairTime } from './time-labels';

function zone(tz: string, device = 'UTC'): void {
  vi.stubEnv('TZ', device);
  const doc = createDiary();
  doc.settings.tz = tz;
  engine.set(doc);
}

/**
 * Returns the time labels of a chart that is `width` pixels wide and shows the last `shown` of `count` bars. `bar` is
 * the duration of a bar.
 */
function labels(start: string, bar: number, count: number, shown: number, width: number): string[] {
  const points = Array.from({ length: count }, (_, i) => ({ t: Date.parse(start) + i * bar }));
  const slot = width / shown;
  const i0 = count - shown;
  return computeTimeLabels({
    i0,
    i1: count - 1,
    points,
    tfMs: bar,
    slot,
    left: 0,
    width,
    fontPx: 10.5,
    x: (i) => (i - i0 + 0.5) * slot,
  }).map(({ text }) => text);
}

beforeEach(() => zone('UTC'));
afterEach(() => {
  vi.unstubAllEnvs();
  i18n.set('ru');
});

describe('time labels stand where a new hour, day, month or year begins', () => {
  it.each<[string, Parameters<typeof labels>, string[]]>([
    ['hours over days', ['2024-03-04T00:00Z', HOUR, 51, 51, 300], ['5 мар', '6 мар']],
    [
      'hours over midnight',
      ['2024-03-04T20:00Z', HOUR, 9, 9, 700],
      ['21:00', '22:00', '23:00', '5 мар', '01:00', '02:00', '03:00', '04:00'],
    ],
    ['a date without a bar at midnight', ['2024-03-04T19:00Z', 4 * HOUR, 4, 4, 400], ['23:00', '5 мар', '07:00']],
    ['single days', ['2024-12-28T00:00Z', DAY, 8, 6, 1000], ['30 дек', '31 дек', '2025', '2 янв', '3 янв', '4 янв']],
    ['months', ['2023-10-01T00:00Z', DAY, 200, 200, 500], ['ноя', 'дек', '2024', 'фев', 'мар', 'апр']],
    [
      'quarters',
      ['2022-12-01T00:00Z', 7 * DAY, 100, 100, 600],
      ['2023', 'апр 23', 'июл 23', 'окт 23', '2024', 'апр 24', 'июл 24', 'окт 24'],
    ],
    [
      'years',
      ['2015-06-01T00:00Z', 30 * DAY, 120, 120, 700],
      ['2016', '2017', '2018', '2019', '2020', '2021', '2022', '2023', '2024', '2025'],
    ],
    ['seconds', ['2024-03-04T10:00:00Z', 1000, 31, 31, 300], ['10:00:15', '10:00:30']],
  ])('%s', (_, plot, texts) => expect(labels(...plot)).toEqual(texts));

  it('in the chosen time zone', () => {
    zone('Asia/Tokyo');
    expect(labels('2024-03-04T12:00Z', HOUR, 7, 7, 560)).toEqual([
      '22:00',
      '23:00',
      '5 мар',
      '01:00',
      '02:00',
      '03:00',
    ]);
  });

  it('or at even distances if hardly any such time is in view', () => {
    expect(labels('2024-03-04T10:01Z', MINUTE, 2, 2, 200)).toEqual(['10:01', '10:02']);
    expect(labels('2024-03-02T00:00Z', DAY, 1, 1, 100)).toEqual([]);
    expect(labels('2024-03-15T00:00Z', 4 * HOUR, 78, 78, 160)).toEqual(['24 мар']);
  });
});

it.each([
  ['Pacific/Honolulu', ''],
  ['America/New_York', 'Asia/Tokyo'],
  ['Europe/London', ''],
  ['Asia/Tokyo', 'America/New_York'],
  ['Pacific/Auckland', 'Pacific/Honolulu'],
])('a daily candle has the same date on a device in %s with the chosen time zone "%s"', (device, chosen) => {
  zone(chosen, device);
  const markets = [Date.UTC(2027, 0, 1), Date.UTC(2026, 11, 31, 16)];
  const diary = new Date(2027, 0, 1).getTime();
  expect(new Set([...markets, diary].map((t) => formatCrosshairTime(t)))).toEqual(new Set(["пт 1 янв '27"]));
  expect(labels('2026-12-30T00:00Z', DAY, 5, 4, 500)).toEqual(['31 дек', '2027', '2 янв', '3 янв']);
  expect(labels('2025-01-01T00:00Z', 365 * DAY, 3, 2, 300)).toEqual(['2026', '2027']);
});

it.each([
  [12.6 * HOUR, HOUR, 'd1'],
  [12 * HOUR, DAY, 'd1'],
  [MINUTE, 4 * HOUR, 'h4'],
  [1, 7 * DAY, 'd1'],
  [1, 31 * DAY, 'M1'],
  [1e15, DAY, 'Y1'],
])('for labels at least %f ms apart and bars of %f ms the step is %s', (target, bar, step) => {
  const { unit, count } = chooseTimeLabelStep(target, bar);
  expect(unit + count).toBe(step);
});

it.each([
  ['ru', "пн 15 янв '24 14:30", '15 янв 14:30:05'],
  ['en', "Mon Jan 15 '24 14:30", 'Jan 15 14:30:05'],
  ['zh', '2024年1月15日 周一 14:30', '1月15日 14:30:05'],
])('the time at the crosshair in %s', (lang, minutes, seconds) => {
  i18n.set(lang);
  const moment = Date.parse('2024-01-15T14:30:05Z');
  expect([formatCrosshairTime(moment, true), formatCrosshairTime(moment, true, true)]).toEqual([minutes, seconds]);
  expect(formatCrosshairTime(moment)).toBe(minutes.replace(' 14:30', ''));
});
