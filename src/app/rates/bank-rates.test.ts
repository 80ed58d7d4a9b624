import { afterEach, expect, test, vi } from 'vitest';
import { cbr } from '../../market/rates/cbr';
import { fetchBankExchangeRates } from './bank-rates';

afterEach(() => void vi.restoreAllMocks());

test('where the Bank of Russia refuses, its last rate of the old year holds on in its mirror till the holidays end', async () => {
  vi.spyOn(cbr, 'dynamic').mockRejectedValue(new Error('HTTP 403'));
  const own = new Map([
    ['2025-12-30', 77],
    ['2025-12-31', 78],
    ['2026-01-10', 79],
  ]);
  vi.spyOn(cbr, 'onDate').mockImplementation(async (day) => own.get(day) ?? Promise.reject(new Error('HTTP 404')));
  // What was set on a day is dated the next one.
  const days = ['2025-12-30', '2026-01-01', '2026-01-08', '2026-01-09'];
  const rates = await fetchBankExchangeRates('RUB', days);
  expect(days.map((day) => rates.get(day))).toEqual([78, 78, 78, 79]);
});
