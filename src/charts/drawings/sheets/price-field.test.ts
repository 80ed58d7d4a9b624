import { expect, it } from 'vitest';
import { renderPriceField } from './price-field';

it.each([
  [61_563.305, '61563,31'],
  [0.000_003_751_2, '0,000003751'],
])('the price field shows %d as %s', (price, text) => {
  expect(String(renderPriceField('v0', '', price))).toContain(`value="${text}"`);
});
