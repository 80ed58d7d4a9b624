import { expect, test } from 'vitest';
import { createOperation } from '../../diary/fixture';
import { mergeConcurrentChanges } from './concurrent-changes';

test('an operation edited in two tabs keeps the changes of both', () => {
  const opened = createOperation('2026-01-01', 'buy', { asset: 'BTC', qty: 1, price: 100 });
  const elsewhere = { ...opened, note: 'from my wallet', qty: 2 };
  expect(mergeConcurrentChanges({ ...opened, price: 110 }, opened, elsewhere)).toEqual({ ...elsewhere, price: 110 });
  expect(mergeConcurrentChanges({ ...opened, qty: 3 }, opened, elsewhere)).toEqual({ ...elsewhere, qty: 3 });
  expect(mergeConcurrentChanges({ ...opened }, opened, elsewhere)).toEqual(elsewhere);
});
