import { describe, expect, it, test } from 'vitest';
import { createDiary, createOperation } from '../../diary/fixture';
import { getMomentAtTimeOfDay } from '../../diary/document/moments';
import type { Diary, Operation } from '../../diary/types';
import type { OperationDraft } from './operation-draft';
import { createTestDraft, FUND, createOperationContext, createTestDiary, type ContextOptions, TODAY } from '../fixture';
import { validateAndCreateOperation } from './create-operation';
import { describeShortage } from './shortage';

type Stored = Record<string, unknown>;

/**
 * Returns the fields of the operation that is created from a draft, without its date, time and type. If the draft is
 * invalid, returns the text of the problem.
 */
function outcome(typed: OperationDraft, meeting?: ContextOptions): Stored | string {
  const { op: made, problem } = validateAndCreateOperation(typed, createOperationContext(typed, meeting));
  if (problem) return problem.text ?? `short: ${problem.short?.need} of ${problem.short?.have} ${problem.short?.tk}`;
  return without(made, 't', 'd', 'time', 'type');
}

function without(record: object, ...keys: string[]): Stored {
  return Object.fromEntries(Object.entries(record).filter(([key]) => !keys.includes(key)));
}

/** Creates a draft that is dated five days ago. */
function back(type: OperationDraft['type'], fields: Partial<OperationDraft>): OperationDraft {
  return createTestDraft(type, { d: '2026-03-05', time: '12:00', ...fields });
}

/** Creates a draft that buys one ETH for `sum` dollars in the category "ETH". */
function fromEth(sum: number, more: Partial<OperationDraft> = {}): OperationDraft {
  return createTestDraft('buy', { asset: 'ETH', qty: 1, price: sum, cat: 'ETH', ...more });
}

/** The test diary, whose cash fund has 10,000 USDT, with another 20,000 USDT in the given category. */
function withMoneyIn(cat: string): Diary {
  return createTestDiary([createOperation('2026-03-05', 'deposit', { asset: 'USDT', qty: 20_000, price: 1, cat })]);
}

/** The test diary with 20,000 USDT more in the category ETH, and with withdrawals of today from the given categories. */
function withMoneySpentToday(spent: Record<string, number>): Diary {
  const doc = withMoneyIn('ETH');
  for (const [cat, qty] of Object.entries(spent))
    doc.ops.push(createOperation(TODAY, 'withdraw', { asset: 'USDT', qty, cat }));
  return doc;
}

function edit(stored: Operation, changes: Partial<OperationDraft>): object | string {
  const typed: OperationDraft = { ...stored, time: stored.time ?? '', ...changes };
  const { op: made, problem } = validateAndCreateOperation(
    typed,
    createOperationContext(typed, { doc: createTestDiary([stored]), edited: stored }),
  );
  return made ?? problem.text ?? 'short';
}

test.each<[name: string, typed: OperationDraft, stored: Stored]>([
  [
    'a purchase',
    createTestDraft('buy', { asset: 'BTC', qty: 0.1, price: 60_000, fee: 3 }),
    { asset: 'BTC', qty: 0.1, price: 60_000, fee: 3, fund: 'USDT', cat: 'BTC', payCat: FUND },
  ],
  [
    'a purchase of the first coin, with money from outside',
    createTestDraft('buy', { qty: 1, price: 10, fund: 'ext' }),
    { asset: 'BTC', qty: 1, price: 10, fund: 'ext', cat: 'BTC' },
  ],
  [
    'a purchase paid in a coin with a price of its own',
    createTestDraft('buy', { asset: 'BTC', qty: 0.0001, price: 60_000, fund: 'DAI' }),
    { asset: 'BTC', qty: 0.0001, price: 60_000, fund: 'DAI', fundPrice: 0.99, cat: 'BTC' },
  ],
  [
    'money from outside while nobody tells its rate, which is found later',
    back('buy', { asset: 'KZT', qty: 5_000_000, fund: 'ext' }),
    { asset: 'KZT', qty: 5_000_000, cat: FUND },
  ],
  [
    'a sale',
    createTestDraft('sell', { asset: 'BTC', qty: 0.1, price: 60_000, fee: 0.001, feeIn: 'asset' }),
    { asset: 'BTC', qty: 0.1, price: 60_000, fee: 0.001, feeIn: 'asset', fund: 'USDT', cat: 'BTC' },
  ],
  [
    'a conversion at the prices of now',
    createTestDraft('transfer', { asset: 'BTC', toAsset: 'ETH', qty: 0.1 }),
    { asset: 'BTC', toAsset: 'ETH', qty: 0.1, toQty: 3, cat: 'BTC' },
  ],
  [
    'a deposit of dollars, whatever price was typed',
    createTestDraft('deposit', { asset: 'USDT', qty: 100, price: 94 }),
    { asset: 'USDT', qty: 100, price: 1, cat: FUND },
  ],
  [
    'a deposit of a coin that nobody quotes',
    createTestDraft('deposit', { asset: 'NEW', qty: 5 }),
    { asset: 'NEW', qty: 5, cat: 'ETH' },
  ],
  [
    'a deposit in rubles with the rate that it had',
    createTestDraft('deposit', { asset: 'USDT', cur: 'RUB', rub: 10_000, rubFee: 100, qty: 99 }),
    { asset: 'USDT', qty: 99, price: 1, cat: FUND, cur: 'RUB', rub: 10_000, rubRate: 100, rubFee: 100 },
  ],
  [
    'a deposit in rubles with the units that it brought',
    createTestDraft('deposit', { asset: 'ETH', cur: 'RUB', rub: 10_000, rubRate: 200_000 }),
    {
      asset: 'ETH',
      qty: 0.05,
      price: 2000,
      found: 2000,
      cat: 'ETH',
      cur: 'RUB',
      rub: 10_000,
      rubRate: 200_000,
      rubFee: 0,
    },
  ],
  [
    'a deposit in tenge that stay tenge',
    createTestDraft('deposit', { asset: 'KZT', cur: 'KZT', rub: 500_000, rubFee: 1000 }),
    { asset: 'KZT', qty: 499_000, cat: FUND, cur: 'KZT', rub: 500_000, rubRate: 1, rubFee: 1000 },
  ],
  [
    'a rate too small for six decimals',
    createTestDraft('deposit', { asset: 'NEW', cur: 'RUB', rub: 47, qty: 1e7 }),
    { asset: 'NEW', qty: 1e7, cat: 'ETH', cur: 'RUB', rub: 47, rubRate: 0.000_004_7, rubFee: 0 },
  ],
  [
    'a withdrawal',
    createTestDraft('withdraw', { asset: 'ETH', qty: 1 }),
    { asset: 'ETH', qty: 1, price: 2000, found: 2000, cat: 'ETH' },
  ],
  [
    'an income without a price',
    createTestDraft('income', { asset: 'ETH', qty: 0.1 }),
    { asset: 'ETH', qty: 0.1, cat: 'ETH' },
  ],
  [
    'a loss',
    createTestDraft('loss', { asset: 'ETH', qty: 0.1, note: ' бот ' }),
    { asset: 'ETH', qty: 0.1, price: 2000, found: 2000, cat: 'ETH', note: 'бот' },
  ],
  [
    'a value that moves, whatever a purchase was going to be',
    createTestDraft('realloc', { value: 100, asset: 'BTC', qty: 2 }),
    { fromCat: FUND, toCat: 'Трейдинг', value: 100, prices: { USDT: 1 } },
  ],
  [
    'a correction of what the category holds',
    createTestDraft('adjust', { asset: 'ETH', value: 1 }),
    { asset: 'ETH', cat: 'ETH', value: 1 },
  ],
  [
    'a correction that was money from outside',
    createTestDraft('adjust', { asset: 'ETH', value: 2, asFlow: true }),
    { asset: 'ETH', cat: 'ETH', value: 2, asFlow: true, price: 2000, found: 2000 },
  ],
  [
    'a valuation',
    createTestDraft('valuation', { cat: 'ETH', value: 3000 }),
    { cat: 'ETH', value: 3000, income: true, stable: 'USDT', stablePrice: 1, prices: { ETH: 2000, USDT: 1 } },
  ],
  [
    'a composition',
    createTestDraft('compose', { cat: 'ETH', parts: { ETH: 1 }, source: 'ext' }),
    { cat: 'ETH', parts: { ETH: 1 }, source: 'ext' },
  ],
  ['a note', createTestDraft('note', { note: 'Хардфорк' }), { note: 'Хардфорк' }],
])('stores only the fields that belong to %s', (_, typed, stored) => {
  expect(outcome(typed)).toEqual(stored);
});

test.each<[text: string, typed: OperationDraft, meeting?: ContextOptions]>([
  ['Укажите дату', createTestDraft('buy', { d: '' })],
  ['Укажите дату', createTestDraft('buy', { d: '0026-03-10' })],
  ['Дата не может быть в будущем', createTestDraft('buy', { d: '2026-03-11' })],
  ['Укажите время', createTestDraft('income', { asset: 'ETH', qty: 1, time: '24:10' })],
  ['Время не может быть в будущем', createTestDraft('income', { asset: 'ETH', qty: 1, time: '15:22' })],
  ['Выберите актив', createTestDraft('buy', { qty: 1, price: 1 }), { doc: { ...createTestDiary(), assets: [] } }],
  ['Укажите количество', createTestDraft('buy', { qty: null, price: 1 })],
  ['Укажите количество', createTestDraft('sell', { qty: NaN, price: 1 })],
  ['Укажите количество', createTestDraft('transfer', { qty: Infinity })],
  ['Укажите цену', createTestDraft('buy', { qty: 1, price: 0 })],
  ['Укажите цену', createTestDraft('deposit', { qty: 1, price: NaN })],
  ['Укажите сумму', createTestDraft('buy', { qty: 1, price: null, sum: NaN })],
  ['Укажите цену', createTestDraft('buy', { qty: null, price: NaN, sum: 100 })],
  ['Укажите комиссию', createTestDraft('buy', { qty: 1, price: 1, fee: NaN })],
  ['Комиссия больше количества', createTestDraft('buy', { qty: 1, price: 1, fee: 1, feeIn: 'asset' })],
  ['Укажите сумму в рублях', createTestDraft('deposit', { cur: 'RUB', qty: 1 })],
  ['Укажите сумму', createTestDraft('deposit', { cur: 'KZT', rub: NaN, qty: 1 })],
  ['Укажите курс или сколько получено', createTestDraft('deposit', { cur: 'RUB', rub: 100 })],
  ['Укажите курс или сколько получено', createTestDraft('deposit', { cur: 'RUB', rub: 100, rubRate: NaN, qty: 1 })],
  [
    'Комиссия не может быть больше суммы',
    createTestDraft('deposit', { cur: 'RUB', rub: 100, rubFee: 100, rubRate: 1 }),
  ],
  [
    'Выберите другой актив для зачисления',
    createTestDraft('transfer', { asset: 'BTC', qty: 1 }),
    { doc: { ...createTestDiary(), assets: createTestDiary().assets.slice(1, 2) } },
  ],
  ['Нет котировки для этого актива', createTestDraft('transfer', { asset: 'BTC', toAsset: 'NEW', qty: 0.1 })],
  ['Выберите две разные категории', createTestDraft('realloc', { fromCat: 'ETH', toCat: 'ETH', value: 1 })],
  ['Укажите сумму', createTestDraft('realloc', { value: NaN })],
  ['Укажите значение', createTestDraft('adjust', { value: null })],
  ['Укажите значение', createTestDraft('valuation', { value: -1 })],
  ['Введите текст заметки', createTestDraft('note', { note: ' ' })],
])('an invalid draft is refused with the message "%s"', (text, typed, meeting) => {
  expect(outcome(typed, meeting)).toBe(text);
});

describe('an operation dated in the past', () => {
  const later = createTestDiary([
    createOperation('2026-03-08', 'realloc', { asset: 'ETH', qty: 1.2, fromCat: 'ETH', toCat: 'Трейдинг' }),
  ]);

  test.each<[name: string, typed: OperationDraft, kept: Stored]>([
    ['stores no price unless one was typed', back('withdraw', { asset: 'ETH', qty: 1 }), { cat: 'ETH' }],
    ['stores the price of a stablecoin', back('deposit', { asset: 'USDT', qty: 1 }), { price: 1, cat: FUND }],
    [
      'stores what deposited coins had cost earlier, and their price of the day',
      back('deposit', { asset: 'ETH', qty: 1, price: 400 }),
      { cost: 400, price: 1000, cat: 'ETH' },
    ],
    ['stores a typed price', back('loss', { asset: 'ETH', qty: 1, price: 1800 }), { price: 1800, cat: 'ETH' }],
    [
      'doesn’t store the prices of the assets in a category',
      back('realloc', { value: 10 }),
      { value: 10, fromCat: FUND, toCat: 'Трейдинг' },
    ],
    [
      'doesn’t store the price of the coin that paid',
      back('buy', { asset: 'BTC', qty: 0.1, price: 1, fund: 'DAI' }),
      { price: 1, fund: 'DAI', cat: 'BTC' },
    ],
  ])('%s', (_, typed, kept) => {
    const { op: made } = validateAndCreateOperation(typed, createOperationContext(typed, { doc: later }));
    expect(made).toMatchObject({
      t: getMomentAtTimeOfDay('2026-03-05', '12:00') + 59_999,
      d: typed.d,
      time: '12:00',
      type: typed.type,
    });
    expect(without(made ?? {}, 't', 'd', 'time', 'type', 'asset', 'qty')).toEqual(kept);
  });

  it('sells from the category that held the coin at the time of the operation', () => {
    const sale = { asset: 'ETH', qty: 1, price: 1 };
    const sold = [back('sell', sale), createTestDraft('sell', sale)].map(
      (typed) => validateAndCreateOperation(typed, createOperationContext(typed, { doc: later })).op?.cat,
    );
    expect(sold).toEqual(['ETH', 'Трейдинг']);
  });
});

describe('selling a whole holding', () => {
  // The portfolio holds 1.23456789 ETH.
  test.each<[typed: number, sold: number | string]>([
    [1.23456789, 1.23456789],
    [1.234567894, 1.23456789],
    [1.2346, 1.23456789],
    [1.2345, 1.2345],
    [1.2347, 'short: 1.2347 of 1.23456789 ETH'],
  ])('a quantity typed as %d means the whole holding only if it is that holding rounded', (qty, sold) => {
    const made = outcome(createTestDraft('sell', { asset: 'ETH', qty, price: 1 }));
    expect(typeof made === 'string' ? made : made['qty']).toBe(sold);
  });

  it('the quantity and a fee in the same coin can’t exceed the holding together', () => {
    expect(
      outcome(createTestDraft('sell', { asset: 'BTC', qty: 0.499, price: 1, fee: 0.001, feeIn: 'asset' })),
    ).toMatchObject({
      qty: 0.499,
    });
    expect(outcome(createTestDraft('sell', { asset: 'BTC', qty: 0.4991, price: 1, fee: 0.001, feeIn: 'asset' }))).toBe(
      'short: 0.5001 of 0.5 BTC',
    );
  });
});

test.each<[name: string, typed: OperationDraft, message: string]>([
  [
    'a purchase, which isn’t paid from outside instead',
    createTestDraft('buy', { asset: 'ETH', qty: 1, price: 400 }),
    'нужно 400 USDT, а есть 0 USDT (в «Валютный фонд»). Позже в этот день их хватает — проверьте время.',
  ],
  [
    'a purchase for all that money at a rounded price',
    createTestDraft('buy', { asset: 'ETH', qty: 0.4001, price: 2499.4 }),
    'нужно 1\u00a0000,01 USDT, а есть 0 USDT (в «Валютный фонд»). Позже в этот день их хватает — проверьте время.',
  ],
  [
    'a sale',
    createTestDraft('sell', { asset: 'BTC', qty: 1, price: 400 }),
    'нужно 1 BTC, а есть 0 BTC в «BTC». Позже в этот день их хватает — проверьте время.',
  ],
  [
    'a sale of more than came',
    createTestDraft('sell', { asset: 'BTC', qty: 2, price: 400 }),
    'нужно 2 BTC, а есть 0 BTC в «BTC».',
  ],
])('money and coins that were entered for a later time of the same day are missing for %s', (_, typed, message) => {
  const came = [
    createOperation(TODAY, 'deposit', { asset: 'USDT', qty: 1000, price: 1, time: '15:00' }),
    createOperation(TODAY, 'deposit', { asset: 'BTC', qty: 1, price: 400, time: '15:00' }),
  ];
  const context = createOperationContext({ ...typed, time: '14:05' }, { doc: createDiary({ ops: came }) });
  const { short } = validateAndCreateOperation({ ...typed, time: '14:05' }, context).problem ?? {};
  expect(short && describeShortage(short, FUND).split(': ')[1]).toBe(message);
});

describe('the money for an operation', () => {
  test.each<[name: string, typed: OperationDraft, result: unknown, meeting?: ContextOptions]>([
    ['the cash fund adds what a category lacks', fromEth(10_060), { fund: 'USDT' }],
    ['a shortage is reported if the cash fund has too little, too', fromEth(10_061), 'short: 10061 of 10060 USDT'],
    [
      'the cash fund pays for a purchase in a new category',
      fromEth(50, { cat: 'Альта' }),
      { cat: 'Альта', payCat: FUND },
    ],
    ['the paying category that the user chose is kept', fromEth(50, { payCat: FUND }), { cat: 'ETH', payCat: FUND }],
    [
      'the cash fund pays, and not a larger account that is valued by hand',
      createTestDraft('buy', { asset: 'BTC', qty: 0.1, price: 60_000 }),
      { cat: 'BTC', payCat: FUND },
      { doc: withMoneyIn('Трейдинг') },
    ],
    [
      'another category pays if the own one and the cash fund have too little',
      fromEth(11_000),
      { cat: 'ETH', payCat: 'BTC' },
      { doc: withMoneyIn('BTC') },
    ],
    [
      'money that is still there pays for a purchase of an earlier day',
      back('buy', { asset: 'BTC', qty: 0.1, price: 60_000 }),
      { cat: 'BTC', payCat: 'ETH' },
      { doc: withMoneySpentToday({ [FUND]: 9000 }) },
    ],
    [
      'the cash fund pays for a purchase of an earlier day if all money was spent since',
      back('buy', { asset: 'BTC', qty: 0.1, price: 60_000 }),
      { cat: 'BTC', payCat: FUND },
      { doc: withMoneySpentToday({ [FUND]: 9000, ETH: 19_000 }) },
    ],
    [
      'if nothing has enough, the message names the category that has most',
      createTestDraft('buy', { asset: 'BTC', qty: 1, price: 30_100 }),
      'short: 30100 of 30060 USDT',
      { doc: withMoneyIn('ETH') },
    ],
    [
      'a trading bot pays for no other category, even if the cash fund has too little',
      fromEth(11_000),
      'short: 11000 of 10060 USDT',
      {
        doc: {
          ...withMoneyIn('Робот'),
          categories: [...createTestDiary().categories, { name: 'Робот', plan: 0, color: '#000000' }],
        },
      },
    ],
    [
      'the cash fund pays with all its stablecoins if none of them is enough',
      createTestDraft('buy', { asset: 'BTC', qty: 0.1, price: 60_000 }),
      { fund: 'USDT', cat: 'BTC' },
      {
        doc: {
          ...createTestDiary(),
          ops: ['USDT', 'USDC'].map((asset) => createOperation('2026-03-05', 'deposit', { asset, qty: 4000 })),
        },
      },
    ],
    [
      'all money can be spent when categories are switched off',
      fromEth(10_060, { cat: undefined }),
      { fund: 'USDT' },
      { catsOn: false },
    ],
    [
      'a category can’t give more value than it holds',
      createTestDraft('realloc', { fromCat: 'Трейдинг', toCat: FUND, value: 1 }),
      'short: 1 of 0 $',
    ],
    [
      'a stablecoin is never sold for itself',
      createTestDraft('sell', { asset: 'DAI', qty: 1, price: 1 }),
      { fund: 'USDT' },
      { doc: createTestDiary([createOperation('2026-03-05', 'deposit', { asset: 'DAI', qty: 20_000, price: 1 })]) },
    ],
    [
      'a purchase in a portfolio without money is paid from outside',
      createTestDraft('buy', { qty: 1, price: 1 }),
      { fund: 'ext' },
      { doc: { ...createTestDiary(), ops: [] } },
    ],
    [
      'a purchase that costs more than the money that came later that day is paid from outside',
      createTestDraft('buy', { asset: 'ETH', qty: 1, price: 2000, time: '14:05' }),
      { fund: 'ext' },
      { doc: createDiary({ ops: [createOperation(TODAY, 'deposit', { asset: 'USDT', qty: 1000, time: '15:00' })] }) },
    ],
  ])('%s', (_, typed, result, meeting) => {
    expect({ made: outcome(typed, meeting) }).toMatchObject({ made: result });
  });
});

describe('editing an operation', () => {
  it('keeps all fields that the user didn’t change', () => {
    const stored = [
      createOperation('2026-03-05', 'buy', {
        asset: 'BTC',
        qty: 0.001,
        price: 50_000,
        fund: 'DAI',
        fundPrice: 0.98,
        cat: 'BTC',
        payCat: 'ETH',
        ex: 'okx',
        time: '09:05',
      }),
      createOperation('2026-03-05', 'valuation', {
        cat: 'Трейдинг',
        value: 5,
        income: false,
        stable: 'USDT',
        stablePrice: 1,
        prices: { ETH: 1900 },
      }),
      createOperation('2026-03-05', 'realloc', { fromCat: FUND, toCat: 'Трейдинг', value: 100, prices: { USDT: 1 } }),
      createOperation('2026-03-05', 'realloc', { fromCat: 'ETH', toCat: 'Трейдинг', asset: 'ETH', qty: 0.2 }),
      createOperation('2026-03-05', 'transfer', {
        asset: 'ETH',
        toAsset: 'BTC',
        qty: 0.1,
        toQty: 0.003,
        cat: 'ETH',
        prices: { ETH: 1800 },
      }),
      createOperation('2026-03-05', 'adjust', { asset: 'ETH', value: 1, asFlow: true, price: 1700 }),
      createOperation(TODAY, 'withdraw', { asset: 'ETH', qty: 0.1, cat: 'ETH' }),
      createOperation('2026-03-05', 'buy', { asset: 'BTC', qty: 0.1, price: 5, fund: 'ext', cat: 'BTC' }),
      createOperation('2026-03-05', 'deposit', {
        asset: 'OLD',
        qty: 1,
        price: 3,
        cat: 'ETH',
        imported: true,
        api: 'move',
      }),
      createOperation('2026-03-05', 'deposit', {
        asset: 'ETH',
        qty: 0.05,
        price: 1900,
        cat: 'ETH',
        cur: 'RUB',
        rub: 9000,
        rubRate: 180_000,
        rubFee: 0,
      }),
      createOperation('2026-03-05', 'compose', { cat: 'ETH', parts: { ETH: 1 }, source: 'ext', keepValue: true }),
    ];
    expect(stored.map((one) => edit(one, { note: 'x' }))).toEqual(stored.map((one) => ({ ...one, note: 'x' })));
  });

  it('stores what the diary assumed for fields that an imported report left out', () => {
    expect(
      edit(createOperation('2026-03-05', 'buy', { asset: 'BTC', qty: 0.1, price: 5, cat: 'BTC' }), {}),
    ).toMatchObject({
      fund: 'ext',
    });
    expect(
      edit(createOperation('2026-03-05', 'transfer', { asset: 'ETH', toAsset: 'BTC', qty: 0.1, cat: 'ETH' }), {}),
    ).toMatchObject({ toQty: 0.1 });
  });

  it('a new comment adds no category to a purchase that has none, but a new quantity does', () => {
    const bought = createOperation(TODAY, 'buy', { asset: 'ETH', qty: 1, price: 100, fund: 'USDT' });
    expect(edit(bought, { note: 'x' })).toEqual({ ...bought, note: 'x' });
    expect(edit(bought, { qty: 2 })).toMatchObject({ qty: 2, cat: 'ETH' });
  });

  it('a new comment is saved even if units are missing, but a new quantity needs enough units', () => {
    const stored = createOperation('2026-03-05', 'sell', { asset: 'ETH', qty: 7, price: 1, fund: 'USDT', cat: 'ETH' });
    expect(edit(stored, { note: 'x' })).toMatchObject({ qty: 7, note: 'x' });
    expect(edit(stored, { qty: 8 })).toBe('short');
  });

  it('a split stays a multiplication until the user enters another quantity', () => {
    const split = createOperation('2026-03-05', 'adjust', { asset: 'ETH', value: 20, times: 10 });
    expect(edit(split, { note: 'x' })).toMatchObject({ times: 10 });
    expect(edit(split, { value: 21 })).not.toHaveProperty('times');
  });

  it('stores the prices of a newly chosen paying coin or source category', () => {
    const bought = createOperation(TODAY, 'buy', {
      asset: 'BTC',
      qty: 0.001,
      price: 50_000,
      fund: 'USDT',
      cat: 'BTC',
      payCat: FUND,
    });
    expect(edit(bought, { fund: 'DAI', payCat: 'BTC' })).toMatchObject({ fundPrice: 0.99 });
    const moved = createOperation(TODAY, 'realloc', {
      fromCat: FUND,
      toCat: 'Трейдинг',
      value: 10,
      prices: { USDT: 1 },
    });
    expect(edit(moved, { fromCat: 'ETH' })).toMatchObject({ prices: { ETH: 2000, USDT: 1 } });
  });

  it('an operation of today gets the current price if the typed one is removed, or if a correction is now a deposit', () => {
    const deposited = createOperation(TODAY, 'deposit', { asset: 'ETH', qty: 1, price: 1900, cat: 'ETH' });
    const corrected = createOperation(TODAY, 'adjust', { asset: 'ETH', value: 2, cat: 'ETH' });
    expect(edit(deposited, { price: null })).toMatchObject({ price: 2000 });
    expect(edit(corrected, { asFlow: true })).toMatchObject({ price: 2000 });
  });

  it('a correction counted as a deposit loses its stored price when its day changes', () => {
    const counted = createOperation(TODAY, 'adjust', { asset: 'ETH', value: 1, asFlow: true, price: 2000, cat: 'ETH' });
    expect(edit(counted, { value: 2 })).toMatchObject({ price: 2000 });
    expect(edit(counted, { d: '2026-03-05' })).not.toHaveProperty('price');
  });

  it('a larger sum moves proportionally more units', () => {
    const moved = createOperation('2026-03-05', 'realloc', {
      fromCat: 'ETH',
      toCat: 'Трейдинг',
      asset: 'ETH',
      qty: 0.2,
      value: 200,
    });
    expect(edit(moved, { value: 300 })).toMatchObject({ asset: 'ETH', qty: 0.30000000000000004 });
  });
});
