import { afterEach, expect, test, vi } from 'vitest';
import { cbr } from '../../market/rates/cbr';
import { fetchBankExchangeRates } from './bank-rates';

afterEach(() => void vi.restoreAllMocks());

test('if the Bank of Russia refuses requests, its mirror’s last rate of the old year is used until the holidays end', async () => {
  vi.spyOn(cbr, 'dynamic').mockRejectedValue(new Error('HTTP 403'));
  const own = new Map([
    ['2025-12-30', 77],
    ['2025-12-31', 78],
    ['2026-01-10', 79],
  ]);
  vi.spyOn(cbr, 'onDate').mockImplementation(async (day) => own.get(day) ?? Promise.reject(new Error('HTTP 404')));
  // The bank dates each rate one day later: the rate for the end of December 30 has the date December 31.
  const days = ['2025-12-30', '2026-01-01', '2026-01-08', '2026-01-09'];
  const rates = await fetchBankExchangeRates('RUB', days);
  expect(days.map((day) => rates.get(day))).toEqual([78, 78, 78, 79]);
});
