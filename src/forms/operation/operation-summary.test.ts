import {
  type Arbitrary,
  array,
  assert,
  boolean,
  constant,
  constantFrom,
  double,
  integer,
  oneof,
  option,
  property,
  record,
  tuple,
} from 'fast-check';
import { expect, test } from 'vitest';
import { createClosedDay, createDiary, createOperation } from '../../diary/fixture';
import { engine } from '../../diary/engine';
import { isOutgoingOperationType } from '../../diary/ledger/operations';
import type { OperationDraft, OperationContext } from '../draft/operation-draft';
import { createTestDraft, FUND, createOperationContext, createTestDiary } from '../fixture';
import { fillInOperationDefaults } from '../draft/draft-defaults';
import { validateAndCreateOperation } from '../draft/create-operation';
import { summarizeOperation } from './operation-summary';
import { formatNumber, formatQuantity } from '../../foundation/text/numbers';
import { formatMoney, formatUsd } from '../../foundation/text/money';
import { html, type MarkupPart } from '../../foundation/text/markup';

const CATS = [FUND, 'BTC', 'ETH', 'Трейдинг'];
const cat = constantFrom(...CATS);
const coin = constantFrom('BTC', 'ETH');
const amount = double({ min: 0.001, max: 3, noNaN: true });
const price = integer({ min: 1, max: 4000 });

const typed: Arbitrary<OperationDraft> = oneof(
  record({
    type: constantFrom('buy' as const, 'sell' as const),
    asset: coin,
    qty: amount,
    price,
    fee: option(integer({ min: 1, max: 30 })),
    fund: constantFrom('USDT', 'USDC', 'ext'),
    payCat: option(cat, { nil: undefined }),
  }),
  record({ type: constant('transfer' as const), asset: coin, toAsset: constantFrom('USDT', 'USDC'), qty: amount }),
  record({ type: constant('realloc' as const), fromCat: cat, toCat: cat, value: integer({ min: 1, max: 5000 }) }),
  record({ type: constant('adjust' as const), asset: coin, cat, value: amount, asFlow: boolean() }),
  record({
    type: constantFrom('deposit' as const, 'withdraw' as const),
    asset: coin,
    qty: amount,
    price: option(price),
  }),
  // This draft deposits a stablecoin on an earlier day without a price.
  record({ type: constant('deposit' as const), asset: constant('DAI'), qty: amount, d: constant('2026-03-08') }),
).map(({ type, ...fields }) => createTestDraft(type, fields as Partial<OperationDraft>));

function textOf(said: MarkupPart): string {
  return String(html`${said}`).replaceAll(/<[^>]+>/g, '');
}

/**
 * Returns what the portfolio now shows for a line of the operation's summary, or undefined if it doesn't show this
 * figure. `outside` is the money that the operation moved into or out of the portfolio.
 */
function shownNow(
  context: OperationContext,
  { type, asset = '', fund }: OperationDraft,
  outside: number,
  label: string,
): string | undefined {
  if (label === 'Средняя цена покупки') return formatUsd(engine.avgPrice(asset));
  if (label.startsWith('Итого к') && fund === 'ext') return formatMoney(outside);
  if (label === 'Сумма' && type !== 'transfer') return formatMoney(outside);
  const [, ticker = '', place] = /^(\S+)(?: в «(.+)»)? после операции$/.exec(label) ?? [];
  if (ticker) return formatNumber(place ? engine.catQty(place, ticker) : (engine.qtyNow()[ticker] ?? 0));
  if (!CATS.includes(label)) return undefined;
  return formatMoney(engine.catValue(engine.allocNow()[label], (id) => context.price(id) ?? 0));
}

/**
 * Saves an operation, if it is valid. Returns each figure of the summary shown before saving, with the figure that the
 * portfolio shows afterwards. `money` lists amounts of USDT that are deposited into categories beforehand, in addition
 * to those of the test diary.
 */
function promises(
  entered: OperationDraft,
  catsOn: boolean,
  money: readonly [place: string, qty: number][],
): [label: string, said: unknown, shown: unknown][] {
  const deposits = money.map(([place, qty]) =>
    createOperation('2026-03-05', 'deposit', { asset: 'USDT', qty, price: 1, cat: place }),
  );
  const context = createOperationContext(entered, { doc: engine.set(createTestDiary(deposits)), catsOn });
  const { lines, warnings } = summarizeOperation(context, fillInOperationDefaults(context, entered));
  const made = validateAndCreateOperation(entered, context);
  if (made.problem) return made.problem.text ? [] : [['a shortage is said', warnings.length, 1]];

  const before = engine.flowOn(entered.d);
  engine.addOp(made.op);
  const flow = engine.flowOn(entered.d) - before;
  const outside = isOutgoingOperationType(entered.type) ? -flow : flow;
  const { type, asset = '', value } = entered;
  const corrected = catsOn ? engine.catQty(made.op.cat ?? '', asset) : engine.qtyNow()[asset];
  return [
    ['no shortage is said', warnings.length, 0],
    ['a category is named while there are none', !catsOn && lines.some(({ label }) => label.includes('«')), false],
    ...(type === 'adjust'
      ? [['the corrected quantity', formatQuantity(value), formatQuantity(corrected)] as [string, string, string]]
      : []),
    ...lines.flatMap(({ label, value: said, cls }): [string, unknown, unknown][] => {
      const shown = shownNow(context, entered, outside, label);
      // If a category has too little money for a purchase, the cash fund pays the rest. The category then has 0 left,
      // although the summary shows a negative figure.
      const lacks = type === 'buy' && cls === 'neg';
      // The summary shows a changed price as "before → after". Only the new price is compared.
      const promised = lacks ? formatNumber(0) : textOf(said).split(' → ').at(-1);
      return shown === undefined ? [] : [[label, promised, shown]];
    }),
  ];
}

test('the summary shows the same figures as the portfolio after saving', () => {
  let kept = 0;
  assert(
    property(
      typed,
      boolean(),
      array(tuple(cat, integer({ min: 1, max: 9000 })), { maxLength: 3 }),
      (entered, catsOn, money) => {
        const broken = promises(entered, catsOn, money).filter(([, said, shown]) => said !== shown || !++kept);
        expect(broken).toEqual([]);
      },
    ),
    { numRuns: 300 },
  );
  expect(kept).toBeGreaterThan(300);
});

test('a share bought with rubles on a day without a known price counts at what was paid, as its summary says', () => {
  const doc = createTestDiary();
  doc.days = [createClosedDay('2026-03-08', {}, { fx: 80 }), createClosedDay('2026-03-09', { NEW: 15 }, { fx: 80 })];
  engine.set(doc);
  const draft = createTestDraft('deposit', { asset: 'NEW', d: '2026-03-08', cur: 'RUB', rub: 8000, rubRate: 800 });
  const context = createOperationContext(draft, { doc });
  const { lines } = summarizeOperation(context, fillInOperationDefaults(context, draft));
  const { op } = validateAndCreateOperation(draft, context);
  if (op) engine.addOp(op);
  const counted = lines.find(({ label }) => label === 'В учёт, $')?.value ?? '';
  expect([textOf(counted), engine.flowOn('2026-03-08')]).toEqual([formatUsd(100), 100]);
});

test.each([
  [600, 'Будет взято из «Валютный фонд»'],
  [400, 'Зачислится в «Валютный фонд»'],
])(
  'a category of 500 $ that is valued at %i $ settles the difference with the cash fund in this direction',
  (value, text) => {
    const draft = createTestDraft('valuation', { cat: 'Трейдинг', value, income: false });
    const money = createOperation('2026-03-05', 'deposit', { asset: 'USDT', qty: 500, cat: 'Трейдинг' });
    const context = createOperationContext(draft, { doc: engine.set(createTestDiary([money])) });
    expect(summarizeOperation(context, draft).lines.at(-1)?.label).toBe(text);
  },
);

const MARCH_4 = { asset: 'USDT', qty: 3000, d: '2026-03-04' };

test.each<[string, OperationDraft['type'], Partial<OperationDraft>, number]>([
  ['a deposit of money before two purchases', 'deposit', MARCH_4, 4010],
  ['a deposit that is too small for each of them', 'deposit', { ...MARCH_4, qty: 1000 }, 0],
  ['a deposit while there was enough money for the next one', 'deposit', { ...MARCH_4, d: '2026-03-07' }, 0],
  ['a deposit of a coin', 'deposit', { ...MARCH_4, asset: 'BTC' }, 0],
  ['income', 'income', MARCH_4, 0],
  ['a stored deposit', 'deposit', { ...MARCH_4, id: 'stored' }, 0],
])('%s: the form says what the same money may have paid for from outside', (_, type, fields, outside) => {
  const stored = { ...createOperation('2026-03-06', 'deposit', { asset: 'USDT', qty: 2500 }), id: 'stored' };
  const purchase = { asset: 'ETH', qty: 1, price: 2000, fee: 5, fund: 'ext' };
  const doc = createDiary({
    ops: [
      stored,
      createOperation('2026-03-03', 'buy', purchase),
      createOperation('2026-03-05', 'buy', purchase),
      createOperation('2026-03-08', 'buy', purchase),
      createOperation('2026-03-08', 'buy', { ...purchase, fund: 'USDT' }),
      createOperation('2026-03-08', 'buy', { ...purchase, api: 'trade' }),
      createOperation('2026-03-08', 'buy', { ...purchase, asset: 'USDT' }),
    ],
  });
  const draft = createTestDraft(type, { time: '', ...fields });
  const context = createOperationContext(draft, { doc: engine.set(doc), edited: fields.id ? stored : undefined });
  const { warnings } = summarizeOperation(context, fillInOperationDefaults(context, draft));
  expect(warnings.map((text) => text.includes(`покупки на ${formatMoney(outside)} оплачены`))).toEqual(
    outside ? [true] : [],
  );
});
