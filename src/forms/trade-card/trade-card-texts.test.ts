import { expect, test, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { createCoin, createDiary, createOperation } from '../../diary/fixture';
import type { Diary, Operation } from '../../diary/types';
import { getTradeCardData } from './trade-card-data';
import { createTradeCardFileName, createTradeCardTexts } from './trade-card-texts';

vi.mock('../../app/app', () => ({ app: { prices: { BTC: { p: 150 } } } }));

const BOTH = { cost: true, pnl: true };
const bought = (fields: Partial<Operation> = {}): Operation =>
  createOperation('2024-03-01', 'buy', { asset: 'BTC', qty: 10, price: 100, fund: 'ext', ...fields });
const sold = (fields: Partial<Operation> = {}): Operation =>
  createOperation('2024-03-05', 'sell', { asset: 'BTC', qty: 4, price: 120, fund: 'ext', time: '14:30', ...fields });

/**
 * Returns the texts of the trade card for the last of these operations. No-break spaces are replaced by ordinary ones.
 */
function card(ops: Operation[], cardShow: unknown, more: Partial<Diary> = {}) {
  const doc = createDiary({ ops: [...ops], ...more });
  engine.set({ ...doc, settings: { ...doc.settings, cardShow } });
  const data = getTradeCardData(ops.at(-1)?.id ?? '');
  if (!data) throw new Error('no card');
  const { res: _, ...words } = createTradeCardTexts(data);
  const plain = JSON.parse(JSON.stringify(words).replaceAll('\u00a0', ' ')) as typeof words;
  return { ...plain, values: plain.rows.slice(1).map(([, value]) => value), name: createTradeCardFileName(data) };
}

test.each<[what: string, ops: Operation[], figure: string, pill: string, under: string, values: string[]]>([
  [
    'a sale with a fee in money',
    [bought(), sold({ fee: 8 })],
    '+72,00 $',
    '+18,00%',
    '−4 BTC',
    ['100,00 $', '120,00 $', '400,00 $', '480,00 $'],
  ],
  [
    'a sale with a fee in the asset',
    [bought(), sold({ fee: 1, feeIn: 'asset' })],
    '−20,00 $',
    '−4,00%',
    '−5 BTC',
    ['100,00 $', '120,00 $', '500,00 $', '480,00 $'],
  ],
  [
    'a coin that cost nothing',
    [bought({ type: 'income' }), sold()],
    '+480,00 $',
    '',
    '−4 BTC',
    ['0,00 $', '120,00 $', '480,00 $'],
  ],
  [
    'a purchase with a fee in money',
    [bought({ fee: 200 })],
    '+300,00 $',
    '+25,00%',
    '+10 BTC',
    ['100,00 $', '150,00 $', '1 000,00 $'],
  ],
  [
    'a purchase with a fee in the asset',
    [bought({ fee: 2, feeIn: 'asset' })],
    '+200,00 $',
    '+20,00%',
    '+8 BTC',
    ['100,00 $', '150,00 $', '1 000,00 $'],
  ],
  ['a purchase for nothing', [bought({ price: 0 })], '', '', '+10 BTC', ['0,00 $', '0,00 $']],
])('the card shows the result and prices of %s', (_, ops, figure, pill, under, values) => {
  expect(card(ops, BOTH)).toMatchObject({ figure, pill, under, values, good: !figure.startsWith('−') });
});

test('a purchase before a share split is shown in the shares of today, to which the current price belongs', () => {
  const split = createOperation('2024-03-04', 'adjust', { asset: 'BTC', value: 100, times: 10 });
  expect(card([split, bought({ price: 1200 })], BOTH)).toMatchObject({
    under: '+100 BTC',
    pill: '+25,00%',
    values: ['120,00 $', '150,00 $', '12 000,00 $'],
  });
});

test('every figure of a sale inside imported history is marked as approximate', () => {
  const ops = [bought({ d: '2024-04-01' }), sold({ price: 90 })];
  const baseline = { d: '2024-03-31', q: {}, flow: 0 } as Diary['baseline'];
  expect(card(ops, BOTH, { baseline })).toMatchObject({
    values: ['100,00 $ ≈', '90,00 $', '400,00 $ ≈', '360,00 $'],
    score: '−10,0% ≈',
    text: 'Продажа 4 BTC × 90,00 $ · Результат −40,00 $ ≈ (−10,00% ≈)',
  });
});

test.each([
  [{ cost: 1, pnl: 'true' }, [bought(), sold()], 'Продажа BTC × 120,00 $ · Результат +20,00%'],
  [null, [bought({ type: 'income' }), sold()], 'Продажа BTC × 120,00 $'],
  [{ cost: true }, [bought(), sold()], 'Продажа 4 BTC × 120,00 $ · Результат +20,00%'],
  [{ pnl: true }, [bought(), sold()], 'Продажа BTC × 120,00 $ · Результат +80,00 $ (+20,00%)'],
  [BOTH, [bought()], 'Покупка 10 BTC × 100,00 $'],
])('with the options %j, the shared text reveals no more than the picture', (ticks, ops, text) => {
  expect(card(ops, ticks).text).toBe(text);
});

test('a sale at the purchase price is no loss, but a loss of one cent on a large sum is one', () => {
  expect(card([bought(), sold({ price: 100 - 1e-13 })], BOTH)).toMatchObject({
    good: true,
    figure: '0,00 $',
    pill: '0,00%',
  });
  expect(card([bought({ qty: 1e4 }), sold({ qty: 1e4, price: 100, fee: 0.01 })], BOTH).good).toBe(false);
});

test('a ticker is shortened for the logo and cleaned for the file name', () => {
  const assets = [createCoin('BTC', { ticker: '../BRK.Bon' })];
  expect(card([sold()], null, { assets }).name).toBe('Jovimar-sell-BRKBon-2024-03-05-1430.png');
  expect(card([sold()], null, { assets: [createCoin('BTC', { ticker: 'MAon' })] }).letters).toBe('MA');
});
