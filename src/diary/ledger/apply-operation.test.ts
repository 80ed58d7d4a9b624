import { describe, expect, it } from 'vitest';
import { applyOperation } from './apply-operation';
import { createAmounts, copyAllocation } from '../document/computed-diary';
import { DiaryIndex } from '../document/diary-index';
import { createClosedDay, createCoin, createDiary, createOperation } from '../fixture';
import type { Allocation, Amounts, LedgerState, NewOperation, OperationType } from '../types';

const FUND = 'Валютный фонд';
const DAY = '2024-03-05';

type Held = Record<string, Amounts>;

/** Creates a ledger state from the units in each category. */
function state(held: Held): LedgerState {
  const alloc: Allocation = copyAllocation({});
  const q = createAmounts();
  for (const [cat, units] of Object.entries(held)) {
    alloc[cat] = { a: createAmounts(units) };
    for (const [id, amount] of Object.entries(units)) q[id] = (q[id] ?? 0) + amount;
  }
  return { q, alloc };
}

function rounded(units: Amounts): Amounts {
  return Object.fromEntries(Object.entries(units).map(([id, n]) => [id, Number(n.toFixed(9))]));
}

/**
 * Applies an operation to the units in `held`, and returns its flow and the units afterwards. The diary has yesterday's
 * prices and a sub-account that the user values by hand.
 */
function after(type: OperationType, fields: Partial<NewOperation>, held: Held): { flow: number; held: Held } {
  const doc = createDiary({ days: [createClosedDay('2024-03-04', { BTC: 30_000, ETH: 2000, USDC: 1 })] });
  doc.assets.push(createCoin('USDC', { cat: FUND }), createCoin('XYZ'));
  doc.categories.push(
    { name: 'Трейдинг', plan: 0, color: '#000000', manual: true },
    { name: 'Альта', plan: 0, color: '#000000' },
  );
  const now = state(held);
  const { flow } = applyOperation(new DiaryIndex(doc), createOperation(DAY, type, fields), now);
  for (const [id, units] of Object.entries(now.q)) {
    const parts = Object.values(now.alloc).reduce((sum, { a }) => sum + (a[id] ?? 0), 0);
    expect(parts, `${id} over the categories`).toBeCloseTo(units, 9);
  }
  return {
    flow: Number(flow.toFixed(9)),
    held: Object.fromEntries(Object.entries(now.alloc).map(([cat, { a }]) => [cat, rounded(a)])),
  };
}

type Case = [name: string, fields: Partial<NewOperation>, before: Held, flow: number, afterwards: Held];

describe.each<[type: OperationType, cases: Case[]]>([
  [
    'buy',
    [
      [
        "paid by the fund when the coin's category has no money",
        { asset: 'BTC', qty: 0.5, price: 40_000, fee: 10, fund: 'USDT' },
        { [FUND]: { USDT: 30_000 } },
        0,
        { [FUND]: { USDT: 9990 }, BTC: { BTC: 0.5 } },
      ],
      [
        'paid by its own category first',
        { asset: 'BTC', qty: 0.5, price: 40_000, fund: 'USDT' },
        { [FUND]: { USDT: 30_000 }, BTC: { USDT: 5000 } },
        0,
        { [FUND]: { USDT: 15_000 }, BTC: { BTC: 0.5 } },
      ],
      [
        'with other stablecoins when USDT runs out, and a debt in the end',
        { asset: 'BTC', qty: 0.5, price: 40_000, fund: 'USDT' },
        { [FUND]: { USDT: 12_000, USDC: 7000 } },
        0,
        { [FUND]: { USDT: -1000 }, BTC: { BTC: 0.5 } },
      ],
      [
        'without a category from wherever the coin lies, before anybody owes',
        { asset: 'BTC', qty: 1, price: 400, fund: 'USDT' },
        { [FUND]: { USDT: 100, USDC: 30 }, Альта: { USDT: 250 } },
        0,
        { [FUND]: { USDT: -20 }, Альта: {}, BTC: { BTC: 1 } },
      ],
      [
        'by the whole fund before other categories, and by one valued by hand last',
        { asset: 'BTC', qty: 1, price: 600, fund: 'USDT' },
        { Трейдинг: { USDT: 1000 }, [FUND]: { USDT: 100, USDC: 400 }, Альта: { USDT: 70 } },
        0,
        { Трейдинг: { USDT: 970 }, [FUND]: {}, Альта: {}, BTC: { BTC: 1 } },
      ],
      [
        'in a coin that lies elsewhere: that coin goes, not the dollars of the fund',
        { asset: 'BTC', qty: 1, price: 2000, fund: 'ETH' },
        { [FUND]: { USDT: 5000 }, ETH: { ETH: 3 } },
        0,
        { [FUND]: { USDT: 5000 }, ETH: { ETH: 2 }, BTC: { BTC: 1 } },
      ],
      [
        'never with the coins that it bought',
        { asset: 'USDC', qty: 100, price: 1, fund: 'USDT' },
        { [FUND]: { USDT: 40 } },
        0,
        { [FUND]: { USDC: 100, USDT: -60 } },
      ],
      [
        'a named category owes what it lacks',
        { asset: 'BTC', qty: 1, price: 100, fund: 'USDT', cat: 'BTC', payCat: 'Альта' },
        { Альта: { USDT: 40 } },
        0,
        { Альта: { USDT: -60 }, BTC: { BTC: 1 } },
      ],
      [
        'by a linked account, whose money the user has moved to another category',
        { asset: 'BTC', qty: 1, price: 100, fund: 'USDT', cat: 'BTC', payCat: FUND, api: 'trade' },
        { [FUND]: { USDT: 30 }, Альта: { USDT: 90 } },
        0,
        { [FUND]: {}, Альта: { USDT: 20 }, BTC: { BTC: 1 } },
      ],
      [
        'a fee in units comes off them',
        { asset: 'BTC', qty: 0.5, price: 40_000, fee: 0.001, feeIn: 'asset', fund: 'USDT' },
        { [FUND]: { USDT: 20_000 } },
        0,
        { [FUND]: {}, BTC: { BTC: 0.499 } },
      ],
      [
        'with money from outside',
        { asset: 'BTC', qty: 0.5, price: 40_000, fee: 10, fund: 'ext' },
        { [FUND]: { USDT: 7 } },
        20_010,
        { [FUND]: { USDT: 7 }, BTC: { BTC: 0.5 } },
      ],
      [
        'paid in a coin at its price',
        { asset: 'BTC', qty: 0.5, price: 40_000, fee: 10, fund: 'ETH', fundPrice: 2000 },
        { ETH: { ETH: 12 }, BTC: { ETH: 10.005 } },
        0,
        { ETH: { ETH: 12 }, BTC: { BTC: 0.5 } },
      ],
      [
        'paid in a coin whose price nobody gave: that of the day',
        { asset: 'BTC', qty: 1, price: 20_000, fund: 'ETH' },
        { BTC: { ETH: 12 } },
        0,
        { BTC: { BTC: 1, ETH: 2 } },
      ],
    ],
  ],
  [
    'sell',
    [
      [
        'the money stays where the coin was',
        { asset: 'ETH', qty: 1, price: 2000, fee: 2, fund: 'USDT' },
        { ETH: { ETH: 0.4 }, Альта: { ETH: 3 } },
        0,
        { ETH: { ETH: 0.4 }, Альта: { ETH: 2, USDT: 1998 } },
      ],
      [
        'or goes to the category that was named',
        { asset: 'ETH', qty: 1, price: 2000, fund: 'USDT', payCat: FUND },
        { ETH: { ETH: 1 } },
        0,
        { ETH: {}, [FUND]: { USDT: 2000 } },
      ],
      [
        'for money that leaves',
        { asset: 'ETH', qty: 1, price: 2000, fee: 0.01, feeIn: 'asset', fund: 'ext' },
        { ETH: { ETH: 2 } },
        -2000,
        { ETH: { ETH: 0.99 } },
      ],
      [
        'more than a category holds is taken from others, sub-accounts last',
        { asset: 'ETH', qty: 5, price: 1, fund: 'ext', cat: 'ETH' },
        { Трейдинг: { ETH: 10 }, ETH: { ETH: 2 }, [FUND]: { ETH: 1 } },
        -5,
        { Трейдинг: { ETH: 8 }, ETH: {}, [FUND]: {} },
      ],
      [
        'more than anybody holds is owed',
        { asset: 'ETH', qty: 5, price: 1, fund: 'ext', cat: 'ETH' },
        { ETH: { ETH: 3 } },
        -5,
        { ETH: { ETH: -2 } },
      ],
    ],
  ],
  [
    'deposit',
    [
      ['at its price', { asset: 'BTC', qty: 2, price: 25_000 }, {}, 50_000, { BTC: { BTC: 2 } }],
      ['a stablecoin without a price is a dollar', { asset: 'USDC', qty: 100 }, {}, 100, { [FUND]: { USDC: 100 } }],
      ["a coin without a price isn't", { asset: 'BTC', qty: 2, price: 0 }, {}, 60_000, { BTC: { BTC: 2 } }],
      ['nobody knows the price', { asset: 'XYZ', qty: 2 }, {}, 0, { XYZ: { XYZ: 2 } }],
    ],
  ],
  [
    'withdraw',
    [['from its own category', { asset: 'USDT', qty: 100 }, { [FUND]: { USDT: 150 } }, -100, { [FUND]: { USDT: 50 } }]],
  ],
  [
    'transfer',
    [
      [
        'into the same category',
        { asset: 'ETH', qty: 1, toAsset: 'BTC', toQty: 0.05 },
        { Альта: { ETH: 3 } },
        0,
        { Альта: { ETH: 2, BTC: 0.05 } },
      ],
      [
        'one for one when nothing else is told',
        { asset: 'USDT', qty: 5, toAsset: 'USDC' },
        { [FUND]: { USDT: 9 } },
        0,
        { [FUND]: { USDT: 4, USDC: 5 } },
      ],
    ],
  ],
  ['income', [['no money from outside', { asset: 'ETH', qty: 0.1, cat: 'Альта' }, {}, 0, { Альта: { ETH: 0.1 } }]]],
  [
    'loss',
    [
      [
        'where the most lies',
        { asset: 'ETH', qty: 1 },
        { ETH: { ETH: 0.5 }, Альта: { ETH: 2 } },
        0,
        { ETH: { ETH: 0.5 }, Альта: { ETH: 1 } },
      ],
    ],
  ],
  [
    'adjust',
    [
      [
        'of the whole portfolio',
        { asset: 'BTC', value: 3 },
        { BTC: { BTC: 2 }, Альта: { BTC: 0.5 } },
        0,
        { BTC: { BTC: 2.5 }, Альта: { BTC: 0.5 } },
      ],
      [
        'of one category',
        { asset: 'BTC', value: 3, cat: 'Альта' },
        { BTC: { BTC: 2 }, Альта: { BTC: 0.5 } },
        0,
        { BTC: { BTC: 2 }, Альта: { BTC: 3 } },
      ],
      [
        'as money brought in',
        { asset: 'BTC', value: 3, asFlow: true, price: 40_000 },
        { BTC: { BTC: 2.5 } },
        20_000,
        { BTC: { BTC: 3 } },
      ],
      [
        'by a linked account, which had sold coins that it had received without a record',
        { asset: 'BTC', value: 1, api: 'adjust' },
        { BTC: { BTC: -2 }, [FUND]: { BTC: -3 } },
        0,
        { BTC: { BTC: 1 }, [FUND]: {} },
      ],
      [
        'by a linked account, without a remainder of large amounts',
        { asset: 'USDT', value: 0, api: 'adjust' },
        { BTC: { USDT: -11_074.1 }, ETH: { USDT: -18_050.24 } },
        0,
        { BTC: {}, ETH: {} },
      ],
    ],
  ],
  [
    'valuation',
    [
      [
        'the fund bears the difference',
        { cat: 'Трейдинг', value: 1200 },
        { Трейдинг: { USDT: 1000 }, [FUND]: { USDT: 50, USDC: 500 } },
        0,
        { Трейдинг: { USDT: 1200 }, [FUND]: { USDC: 350 } },
      ],
      [
        "a loss of the category is the fund's gain",
        { cat: 'Трейдинг', value: 900 },
        { Трейдинг: { USDT: 1000 }, [FUND]: {} },
        0,
        { Трейдинг: { USDT: 900 }, [FUND]: { USDT: 100 } },
      ],
      [
        "the category's own result",
        { cat: 'Трейдинг', value: 1200, income: true, stable: 'USDC' },
        { Трейдинг: { USDT: 1000 }, [FUND]: { USDT: 500 } },
        0,
        { Трейдинг: { USDT: 1000, USDC: 200 }, [FUND]: { USDT: 500 } },
      ],
      [
        'more in the fund came from outside',
        { cat: FUND, value: 700 },
        { [FUND]: { USDT: 500 } },
        200,
        { [FUND]: { USDT: 700 } },
      ],
    ],
  ],
  [
    'compose',
    [
      [
        'keeps its worth in USDT',
        { cat: 'Альта', parts: { ETH: 0.25 }, keepValue: true },
        { Альта: { USDT: 1000 }, [FUND]: { USDT: 9 } },
        0,
        { Альта: { ETH: 0.25, USDT: 500 }, [FUND]: { USDT: 9 } },
      ],
      [
        'the fund pays what came in',
        { cat: 'Альта', parts: { ETH: 1, BTC: 0 } },
        { Альта: { ETH: 0.5, BTC: 0.01 }, [FUND]: { USDT: 1000 } },
        0,
        { Альта: { ETH: 1 }, [FUND]: { USDT: 300 } },
      ],
      [
        'the result of a trading bot',
        { cat: 'Альта', parts: { ETH: 1 }, source: 'income' },
        { Альта: { ETH: 0.5 }, [FUND]: { USDT: 1000 } },
        0,
        { Альта: { ETH: 1 }, [FUND]: { USDT: 1000 } },
      ],
      [
        'brought in from outside, at the prices of that moment',
        { cat: 'Альта', parts: { ETH: 1 }, source: 'ext', prices: { ETH: 3000 } },
        { Альта: { ETH: 0.5 } },
        1500,
        { Альта: { ETH: 1 } },
      ],
    ],
  ],
  [
    'realloc',
    [
      [
        'units, as many as there are',
        { fromCat: 'ETH', toCat: 'Альта', asset: 'ETH', qty: 1.5 },
        { ETH: { ETH: 1 } },
        0,
        { ETH: {}, Альта: { ETH: 1 } },
      ],
      [
        'a value: stablecoins first, then the largest holding',
        { fromCat: FUND, toCat: 'Альта', value: 150 },
        { [FUND]: { BTC: 0.01, USDC: 20, USDT: 100 } },
        0,
        { [FUND]: { BTC: 0.009 }, Альта: { USDT: 100, USDC: 20, BTC: 0.001 } },
      ],
      [
        'a value beyond what the category holds',
        { fromCat: FUND, toCat: 'Альта', value: 150 },
        { [FUND]: { USDT: 100 } },
        0,
        { [FUND]: { USDT: -50 }, Альта: { USDT: 150 } },
      ],
      ['nowhere', { fromCat: 'ETH', toCat: 'ETH', asset: 'ETH', qty: 1 }, { ETH: { ETH: 1 } }, 0, { ETH: { ETH: 1 } }],
    ],
  ],
  ['note', [['changes nothing', { note: '…', asset: 'ETH', qty: 5 }, { ETH: { ETH: 1 } }, 0, { ETH: { ETH: 1 } }]]],
])('%s', (type, cases) => {
  it.each(cases)('%s', (_, fields, before, flow, afterwards) => {
    expect(after(type, fields, before)).toEqual({ flow, held: afterwards });
  });
});
