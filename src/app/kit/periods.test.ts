import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { getPeriodRange } from './periods';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2024-05-31T12:00') });
});
afterEach(() => {
  vi.useRealTimers();
});

it.each([
  ['1D', '2024-05-31'],
  ['1W', '2024-05-24'],
  ['1M', '2024-05-01'],
  ['1Y', '2023-06-01'],
  ['YTD', '2024-01-01'],
  ['MTD', '2024-05-01'],
  ['ALL', null],
  ['whatever', null],
])('%s begins on %s', (code, from) => {
  expect(getPeriodRange(code)).toEqual({ from, to: null });
});

it('a custom period has the user’s own dates', () => {
  expect(getPeriodRange('CUSTOM', { from: '2024-02-01', to: '2024-02-10' })).toEqual({
    from: '2024-02-01',
    to: '2024-02-10',
  });
});
