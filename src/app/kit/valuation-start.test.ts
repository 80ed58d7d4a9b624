import { expect, it } from 'vitest';
import { createClosedDay, createDiary, createOperation } from '../../diary/fixture';
import { engine } from '../../diary/engine';
import { explainOperationsBeforeFirstValuedDay } from './valuation-start';

it('a note says from which day values are known, if operations are older than that', () => {
  const ops = [createOperation('2022-01-10', 'deposit', { asset: 'USDT', qty: 5 })];
  engine.set(createDiary({ ops, days: [createClosedDay('2024-03-02', {}), createClosedDay('2024-03-03', {})] }));
  expect(explainOperationsBeforeFirstValuedDay()).toBe(
    'Операции есть с 10 января 2022, а стоимость по дням посчитана с 2 марта 2024.',
  );
  expect(explainOperationsBeforeFirstValuedDay('2024-03-03')).toBeNull();
  engine.set(createDiary({ ops, days: [createClosedDay('2022-01-10', {})] }));
  expect(explainOperationsBeforeFirstValuedDay()).toBeNull();
});
