/*
 * Checks the newspaper's texts as strings: the sentence about the leaders, the ticker's selection
 * and rounding, and the issue's number.
 */
import { expect, test } from 'vitest';
import { describeLeaders, type QuotedAsset, renderTickerTape } from './quotes';
import { renderDateline } from './strip';

const row = (id: string, pricePct: number | null, p = 1, v = 1): QuotedAsset => ({
  id,
  pricePct,
  p,
  v,
  asset: { kind: id === 'USDT' ? 'cash' : 'market', ticker: id },
});
const text = (markup: unknown): string => String(markup).replace(/<[^>]*>/g, '');

// A change of exactly 0.0005 isn't named, and neither cash nor an unknown change counts as a move,
// hence the empty line.
test.each([
  [[row('A', -0.01), row('B', 0.03), row('C', 0)], 'B во главе роста, +3,00% · A отстаёт, −1,00%'],
  [[row('A', 0.02)], 'A во главе роста, +2,00%'],
  [[row('A', -0.02)], 'A отстаёт, −2,00%'],
  [[row('A', 0.0005), row('B', -0.0005)], 'Котировки почти без перемен'],
  [[row('A', null), row('USDT', 0)], ''],
])('the sentence about the best and the worst asset, case %#', (rows, line) => {
  expect(describeLeaders(rows)).toBe(line);
});

test('the ticker shows the eight largest assets, and never rounds a price to zero', () => {
  const many = Array.from({ length: 9 }, (_, n) => row(`A${n}`, null, 2, n));
  // The rows come in ascending value, so this order depends on the sort; A0, with value 0, is
  // ninth and drops out.
  expect(text(renderTickerTape(many)).match(/A\d/g)?.join('')).toBe('A8A7A6A5A4A3A2A1');
  expect(text(renderTickerTape([row('PEPE', -0.0003, 0.0000071)]))).toMatch(/^PEPE 0,0000071\d* ▼0,0$/);
});

test.each([
  ['2026-01-01', 1],
  ['2026-07-01', 182],
  ['2028-12-31', 366],
])('the newspaper of %s is issue %i', (day, issue) => {
  // The `<` ends the number, so issue 1 can't match 182.
  expect(String(renderDateline(day))).toContain(`№ ${issue}<`);
});
