import { expect, it } from 'vitest';
import { engine } from '../../../diary/engine';
import { createDiary } from '../../../diary/fixture';
import { createExchangeRateFormatter } from './figure-markup';

/** Formats the values as exchange rates and removes the currency symbol. */
const shown = (code: string, ...values: number[]) =>
  values.map((value) => createExchangeRateFormatter(code)(value, true).slice(0, -2));

it('an exchange rate under 10 and its change have four decimals, larger ones have two', () => {
  engine.set(createDiary());
  for (const [code, value] of [
    ['RUB', 79.03],
    ['GBP', 0.6796],
  ] as const)
    engine.setFxLive(code, 'cb', { value, date: '2024-03-06', ts: Date.now() });
  expect(shown('RUB', 78.6812, 0.3488)).toEqual(['+78,68', '+0,35']);
  expect(shown('GBP', 0.6831, -0.0035)).toEqual(['+0,6831', '−0,0035']);
});
