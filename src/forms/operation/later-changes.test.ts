import { expect, test } from 'vitest';
import { op } from '../../diary/fixture';
import { withLaterChanges } from './later-changes';

test('an operation edited in two tabs keeps what was typed in both', () => {
  const opened = op('2026-01-01', 'buy', { asset: 'BTC', qty: 1, price: 100 });
  const elsewhere = { ...opened, note: 'from my wallet', qty: 2 };
  expect(withLaterChanges({ ...opened, price: 110 }, opened, elsewhere)).toEqual({ ...elsewhere, price: 110 });
  expect(withLaterChanges({ ...opened, qty: 3 }, opened, elsewhere)).toEqual({ ...elsewhere, qty: 3 });
  expect(withLaterChanges({ ...opened }, opened, elsewhere)).toEqual(elsewhere);
});
