import { afterEach, expect, test } from 'vitest';
import {
  addDays,
  getEndOfDay,
  getStartOfDay,
  countDaysBetween,
  excelSerialToIso,
  firstOfMonth,
  formatIsoDay,
  isoToExcelSerial,
  lastOfMonth,
  getYearAndMonth,
} from './days';

const device = process.env['TZ'];

afterEach(() => {
  if (device === undefined) delete process.env['TZ'];
  else process.env['TZ'] = device;
});

test.each(['UTC', 'Europe/Berlin', 'America/New_York', 'Pacific/Apia'])(
  'calculations with days give the same results in the time zone %s',
  (zone) => {
    process.env['TZ'] = zone;
    expect([
      addDays('2024-02-28', 1),
      addDays('2024-03-01', -1),
      addDays('2023-12-31', 1),
      addDays('2024-03-30', 2),
      addDays('2024-01-05', 0),
    ]).toEqual(['2024-02-29', '2024-02-29', '2024-01-01', '2024-04-01', '2024-01-05']);
    expect([countDaysBetween('2024-03-30', '2024-04-01'), countDaysBetween('2024-11-05', '2024-11-01')]).toEqual([
      2, -4,
    ]);
    expect([getYearAndMonth('2024-02-10'), firstOfMonth('2024-02-10'), lastOfMonth('2024-02-10')]).toEqual([
      '2024-02',
      '2024-02-01',
      '2024-02-29',
    ]);
  },
);

test('a day starts and ends at midnight in the device’s time zone', async () => {
  process.env['TZ'] = 'Europe/Berlin';
  await Promise.resolve();
  expect(getEndOfDay('2024-03-31') - getStartOfDay('2024-03-31')).toBe(23 * 3_600_000);
  expect(formatIsoDay(new Date(getStartOfDay('2024-03-31')))).toBe('2024-03-31');

  const berlin = getStartOfDay('2024-01-01');
  process.env['TZ'] = 'America/New_York';
  await Promise.resolve();
  expect(getStartOfDay('2024-01-01') - berlin).toBe(6 * 3_600_000);
});

test('Excel’s date numbers are converted to dates and back', () => {
  expect([excelSerialToIso(45000), excelSerialToIso(45000.75), excelSerialToIso(61)]).toEqual([
    '2023-03-15',
    '2023-03-15',
    '1900-03-01',
  ]);
  expect([isoToExcelSerial('1970-01-01'), isoToExcelSerial('2023-03-15')]).toEqual([25569, 45000]);
});
