import { expect, test } from 'vitest';
import { OperationFormValues } from './operation-form-values';
import { getToday } from '../../foundation/time/days';

function purchase(): OperationFormValues {
  const entry = new OperationFormValues({ type: 'buy', d: getToday(), time: '12:00' }, ['price']);
  entry.setMarketPrice(500);
  return entry;
}

test('today’s market price isn’t used for an earlier day', () => {
  const entry = purchase();
  entry.setAmount('qty', 2);
  expect(entry.draft).toMatchObject({ qty: 2, price: 500, sum: 1000 });
  entry.chooseDay('2026-01-05');
  expect(entry.draft).toMatchObject({ qty: 2, price: null, sum: null });

  // The market price of the earlier day arrives. It isn't used for today either.
  entry.setMarketPrice(80);
  entry.chooseDay(getToday());
  expect(entry.needsPrice).toBe(true);
  entry.typed.price = 500;
  expect(entry.draft).toMatchObject({ qty: 2, price: 500, sum: 1000 });
});

test('a typed quantity and sum stay when the day changes', () => {
  const entry = purchase();
  entry.setAmount('qty', 2);
  entry.setAmount('sum', 100);
  entry.chooseDay('2026-01-05');
  expect(entry.draft).toMatchObject({ qty: 2, price: 50, sum: 100 });
});
