import { expect, test } from 'vitest';
import { engine } from '../../diary/engine';
import { createDiary, createOperation } from '../../diary/fixture';
import '../../app/vc';
import { renderGroupedJournal } from './journal';

const DAY = '2024-03-04';

const figures = (markup: unknown): string[] =>
  [...String(markup).matchAll(/<b class="num[^"]*">([^<]*)<\/b>/g)].map(([, text = '']) =>
    text.replaceAll('\u00a0', ' '),
  );

test('a group’s total is the sum of its rows, also if dollars were bought for rubles at two rates', () => {
  const paid = { asset: 'USDT', cat: 'Валютный фонд', cur: 'RUB', price: 1 };
  const ops = [
    createOperation(DAY, 'deposit', { ...paid, qty: 500, rub: 40_000 }),
    createOperation(DAY, 'deposit', { ...paid, qty: 1490, rub: 120_000 }),
    createOperation(DAY, 'withdraw', { asset: 'USDT', cat: 'Валютный фонд', qty: 100 }),
  ];
  const doc = createDiary({ ops });
  Object.assign(doc.settings, {
    fxMode: 'cbr',
    fxCbr: { value: 80, ts: 1 },
    curList: ['USD', 'RUB'],
    displayCur: 'RUB',
  });
  const { ops: records } = engine.set(doc);
  expect(figures(renderGroupedJournal(records, records, 'day'))).toEqual([
    '+152 000 ₽',
    '+40 000,00 ₽',
    '+120 000 ₽',
    '−8 000,00 ₽',
  ]);
  expect(figures(renderGroupedJournal(records, records, 'type'))).toEqual([
    '160 000 ₽',
    '+40 000,00 ₽',
    '+120 000 ₽',
    '8 000,00 ₽',
    '−8 000,00 ₽',
  ]);
});
