import { expect, it } from 'vitest';
import { MINUTE } from '../../foundation/time/durations';
import type { TradingViewQuote } from '../../market/types';
import { state } from '../state';
import { addPriceSample } from './price-samples';

it.each([
  ['begins anew when its share was split', 0.01, [70.7]],
  ['shows a fall that its exchange tells, too', -0.9, [700, 70.7]],
])('a sparkline %s', (name, ch, shown) => {
  addPriceSample(name, { p: 700, ch: 0 } as TradingViewQuote, 0);
  addPriceSample(name, { p: 70.7, ch } as TradingViewQuote, 5 * MINUTE);
  expect(state.tvSpark[name]?.map(([, p]) => p)).toEqual(shown);
});
