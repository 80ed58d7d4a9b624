import { afterEach, expect, test, vi } from 'vitest';
import { cb } from '../../market/rates/cb';
import { cbr } from '../../market/rates/cbr';
import { officialRates } from './official-rates';

afterEach(() => void vi.restoreAllMocks());

test('where the Bank of Russia refuses, its last rate of the old year holds on in its mirror till the holidays end', async () => {
  vi.spyOn(cb, 'history').mockRejectedValue(new Error('HTTP 403'));
  const own = new Map([
    ['2025-12-30', 77],
    ['2025-12-31', 78],
    ['2026-01-10', 79],
  ]);
  vi.spyOn(cbr, 'onDate').mockImplementation(async (day) => own.get(day) ?? Promise.reject(new Error('HTTP 404')));
  const days = ['2025-12-31', '2026-01-02', '2026-01-09', '2026-01-10'];
  const rates = await officialRates('RUB', days);
  expect(days.map((day) => rates.get(day))).toEqual([78, 78, 78, 79]);
});
