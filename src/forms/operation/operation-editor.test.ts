// @vitest-environment happy-dom
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { createClosedDay, createCoin, createDiary, createOperation, USDT } from '../../diary/fixture';
import type { Operation } from '../../diary/types';
import { addDays, getToday } from '../../foundation/time/days';
import { DAY, HOUR, MINUTE } from '../../foundation/time/durations';
import { sleep } from '../../foundation/time/waiting';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import type { OperationDraft } from '../draft/operation-draft';
import { OperationEditor } from './operation-editor';
import { storeOperation } from './store-operation';
import { createDraftFromOperation } from './stored-draft';

vi.stubGlobal('fetch', () => Promise.reject(new Error('silent')));

// The day doesn't change between two steps of a test.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }));

it('buying a coin that was sold long ago uses its live price, not an old one, unless a price was typed', () => {
  vi.spyOn(app, 'askAtOnce').mockResolvedValue();
  const [then, d] = [addDays(getToday(), -200), getToday()];
  engine.set(
    createDiary({
      ops: [createOperation(then, 'deposit', { asset: 'USDT', qty: 9 })],
      days: [createClosedDay(then, { ETH: 3000 })],
    }),
  );
  const editor = new OperationEditor(document.createElement('div'), { type: 'buy', d, time: '12:00', asset: 'ETH' });
  const priceAt = (quote?: number) => {
    app.prices = quote ? { ETH: { p: quote, ts: Date.now() } } : {};
    editor.draw();
    return editor.operationFormValues.draft.price;
  };
  expect([priceAt(), priceAt(4000), priceAt(4001)]).toEqual([3000, 4000, 4000]);
  priceAt();
  editor.operationFormValues.setAmount('price', 3900);
  expect(priceAt(4002)).toBe(3900);
  editor.stopListening();
});

/** Sets the euro's rate in dollars, received `ago` milliseconds ago. */
function quote(euro: number, ago = 0): void {
  const ts = Date.now() - ago;
  engine.setFxLive('EUR', 'cb', { value: 1 / euro, date: '', src: 'yahoo', ts });
  app.prices = { EUR: { p: euro, ts }, ETH: { p: 4000, ts } };
}

function stored(editor: OperationEditor): Operation {
  editor.draw();
  const { op: made, problem } = editor.buildOperation();
  editor.stopListening();
  if (!made) throw new Error(problem.text);
  return storeOperation(made, []);
}

const EURO = createCoin('EUR', { source: 'tv', tv: 'FX_IDC:EURUSD', cur: 'USD', sym: null });

it('the first purchase of euros after weeks uses the current exchange rate, not an old one', () => {
  engine.set(
    createDiary({ assets: [USDT, EURO], ops: [createOperation(getToday(), 'deposit', { asset: 'USDT', qty: 9 })] }),
  );
  quote(1.1, 11 * DAY);
  const editor = new OperationEditor(document.createElement('div'), {
    type: 'buy',
    d: getToday(),
    time: '12:00',
    asset: 'EUR',
  });
  editor.draw();
  const old = editor.operationFormValues.draft.price;
  quote(1.2);
  editor.draw();
  expect([old, editor.operationFormValues.draft.price]).toEqual([expect.closeTo(1.1), expect.closeTo(1.2)]);
  editor.stopListening();
});

it.each([
  ['deposited euros get the exchange rate of the new day', 'deposit', 'EUR', null, 1.1],
  ['bought euros get the exchange rate of the new day', 'buy', 'EUR', null, 1.1],
  ['a withdrawn coin loses its stored price', 'withdraw', 'ETH', null, undefined],
  ['a typed price stays', 'deposit', 'EUR', 1.15, 1.15],
  ['the price of a bought coin stays', 'buy', 'ETH', null, 4000],
] as const)('when the day of a stored operation is changed, %s', (_, type, asset, typed, expected) => {
  vi.spyOn(app, 'askAtOnce').mockResolvedValue();
  const [yesterday, today] = [addDays(getToday(), -1), getToday()];
  const ops = ['EUR', 'ETH'].map((id) =>
    createOperation(addDays(yesterday, -1), 'deposit', { asset: id, qty: 99, price: 1 }),
  );
  const days = [createClosedDay(yesterday, { EUR: 1.1, ETH: 3000 }, { fxs: { EUR: 1 / 1.1 } })];
  const doc = createDiary({ ops, days });
  doc.assets.push({ ...EURO });
  engine.set(doc);
  quote(1.2);
  const form = new OperationEditor(document.createElement('div'), {
    type,
    d: today,
    time: '00:00',
    asset,
    fund: 'ext',
  });
  form.operationFormValues.setAmount('qty', 5);
  if (typed) form.operationFormValues.setAmount('price', typed);
  const entered = stored(form);
  expect(entered).toMatchObject({ price: typed ?? (asset === 'EUR' ? 1.2 : 4000) });
  quote(1.21);
  const again = new OperationEditor(document.createElement('div'), createDraftFromOperation(entered), entered, true);
  again.operationFormValues.chooseDay(yesterday);
  expect(stored(again).price).toEqual(expected);
});

function enterPrice(price: number, draft: OperationDraft, edited?: Operation): Operation {
  const editor = new OperationEditor(document.createElement('div'), draft, edited);
  editor.operationFormValues.setAmount('price', price);
  return stored(editor);
}

it('coins that had cost less are deposited at their value of today, so nothing is earned, and withdrawn at the price that the user got', () => {
  engine.set(createDiary({ days: [createClosedDay(addDays(getToday(), -1), { ETH: 3900 })] }));
  quote(1.2);
  const draft = { d: getToday(), time: '00:00', asset: 'ETH' };
  const deposited = enterPrice(1000, { ...draft, type: 'deposit', qty: 3 });
  expect([engine.avgPrice('ETH'), engine.flowOn(draft.d), engine.liveView(app.prices).pnl]).toEqual([1000, 12_000, 0]);
  const shown = createDraftFromOperation(deposited);
  expect(shown.price).toBe(1000);
  enterPrice(1500, shown, deposited);
  expect([engine.avgPrice('ETH'), engine.flowOn(draft.d), engine.liveView(app.prices).pnl]).toEqual([1500, 12_000, 0]);
  enterPrice(3000, { ...draft, type: 'withdraw', time: '00:01', qty: 1 });
  expect([engine.avgPrice('ETH'), engine.flowOn(draft.d)]).toEqual([1500, 9000]);
});

it.each([
  ['at the latest quote', { ETH: { p: 4000, ts: Date.now() - HOUR } }, [12_000, 12_000]],
  ['without a quote at yesterday’s price, and after the end of the day at its closing price', {}, [11_700, 12_300]],
])('coins that had cost less are deposited without a connection %s', (_, quotes, flows) => {
  const [yesterday, today] = [addDays(getToday(), -1), getToday()];
  const days = [createClosedDay(yesterday, { ETH: 3900 })];
  engine.set(createDiary({ days }));
  app.prices = quotes;
  const deposited = enterPrice(1000, { type: 'deposit', d: today, time: '00:00', asset: 'ETH', qty: 3 });
  const flowToday = engine.flowOn(today);
  engine.set(createDiary({ ops: [deposited], days: [...days, createClosedDay(today, { ETH: 4100 })] }));
  expect([engine.avgPrice('ETH'), flowToday, engine.flowOn(today)]).toEqual([1000, ...flows]);
});

it.each([
  ['today, if the coin is new and its quote is old', 0, 12_300],
  ['yesterday, if the coin is new', -1, 12_300],
  ['long ago, when that may have been the price', -900, 3000],
])('coins deposited without a connection count at what they had cost: %s', (_, daysAgo, flow) => {
  const d = addDays(getToday(), daysAgo);
  engine.set(createDiary({}));
  app.prices = { ETH: { p: 4000, ts: Date.now() - 4 * HOUR, late: true } };
  const deposited = enterPrice(1000, { type: 'deposit', d, time: '00:00', asset: 'ETH', qty: 3 });
  engine.set(createDiary({ ops: [deposited], days: [createClosedDay(d, { ETH: 4100 })] }));
  expect([engine.avgPrice('ETH'), engine.flowOn(d)]).toEqual([1000, flow]);
});

it('a typed price between yesterday’s price and the current one is the value of deposited coins', () => {
  engine.set(createDiary({ days: [createClosedDay(addDays(getToday(), -1), { ETH: 3000 })] }));
  quote(1.2);
  const deposited = enterPrice(3200, { type: 'deposit', d: getToday(), time: '00:00', asset: 'ETH', qty: 3 });
  expect([deposited.price, deposited.cost]).toEqual([3200, undefined]);
});

it('money that the user added to the cash fund itself counts as brought in, and its form says so', () => {
  const [element, d] = [document.createElement('div'), getToday()];
  const changed = { USDT: 500 };
  const op = createOperation(d, 'compose', { cat: 'Валютный фонд', parts: changed, changed, source: 'fund' });
  engine.set(createDiary({ ops: [op] }));
  const editor = new OperationEditor(element, createDraftFromOperation(op), op);
  editor.draw();
  editor.stopListening();
  expect([engine.flowOn(d), element.textContent]).toEqual([500, expect.stringContaining('считается пополнением')]);
});

/** Returns the operations that were added after the first deposit. */
const added = () => engine.get()?.ops.slice(1);

/**
 * Opens the form for an operation with SOL, by default a purchase. The last known price is 100 $ and `ago` milliseconds
 * old. Requests for the current price wait until `answer` is called, and then get 102 $.
 */
function trade(draft: Partial<OperationDraft>, { held = 'USDT', ago = MINUTE } = {}) {
  const doc = createDiary({
    ops: [createOperation(addDays(getToday(), -1), 'deposit', { asset: held, qty: 999_999, price: 1 })],
  });
  doc.assets.push(createCoin('SOL'));
  engine.set(doc);
  app.prices = { SOL: { p: 100, ts: Date.now() - ago } };
  const answers: (() => void)[] = [];
  const ask = vi.spyOn(app, 'askAtOnce').mockImplementation(
    () =>
      new Promise((done) => {
        answers.push(() => {
          app.prices = { SOL: { p: 102, ts: Date.now() } };
          done();
        });
      }),
  );
  const editor = new OperationEditor(document.createElement('div'), {
    type: 'buy',
    d: getToday(),
    time: '00:00',
    asset: 'SOL',
    ...draft,
  });
  editor.draw();
  const sheet = { closed: false, close: () => editor.stopListening() } as Sheet;
  const button = document.createElement('button');
  const add = () => editor.saveWithCurrentPrice(sheet, button);
  return { editor, ask, add, button, answer: () => answers.forEach((done) => done()) };
}

it.each<[what: string, draft: Partial<OperationDraft>, waits: boolean, stored: Partial<Operation>]>([
  ['a purchase of a quantity waits', { qty: 2 }, true, { price: 102 }],
  ['a purchase for a sum waits', { sum: 204 }, true, { qty: 2 }],
  ['a deposit waits', { type: 'deposit', qty: 2 }, true, { price: 102 }],
  ['a conversion waits', { type: 'transfer', asset: 'USDT', toAsset: 'SOL', qty: 204 }, true, { toQty: 2 }],
  ['a purchase with a typed price doesn’t wait', { qty: 2, price: 99 }, false, { price: 99 }],
  [
    'a conversion with a typed result doesn’t wait',
    { type: 'transfer', asset: 'USDT', toAsset: 'SOL', qty: 9, toQty: 3 },
    false,
    { toQty: 3 },
  ],
])(
  '"Add" waits for the current price only if the operation needs it: %s',
  async (_, { qty, sum, price, toQty, ...draft }, waits, expected) => {
    const { editor, ask, add, button, answer } = trade(draft);
    for (const [key, value] of Object.entries({ price, qty, sum, toQty }))
      if (value) editor.operationFormValues.setAmount(key as 'qty', value);
    editor.draw();
    const adding = add();
    expect([ask.mock.calls.length > 0, button.disabled]).toEqual([true, waits]);
    await sleep(5);
    expect(added()).toHaveLength(waits ? 0 : 1);
    answer();
    await adding;
    await sleep(5);
    expect(added()).toMatchObject([expected]);
  },
);

it.each([
  ['an old price is fetched again before saving', DAY / 3, 102],
  ['a recent price is used without waiting', MINUTE, 100],
])('an operation with a held coin: %s', async (_, ago, price) => {
  const { editor, add, answer } = trade({ type: 'deposit' }, { held: 'SOL', ago });
  editor.operationFormValues.setAmount('qty', 2);
  const adding = add();
  await sleep(5);
  answer();
  await adding;
  await sleep(5);
  expect(added()).toMatchObject([{ price }]);
});

it('if the market doesn’t respond, "Add" waits a few seconds at most and stores the last known price', async () => {
  vi.useFakeTimers({ now: new Date().setHours(12) });
  onTestFinished(() => void vi.useRealTimers());
  const { editor, add, button } = trade({});
  editor.operationFormValues.setAmount('qty', 2);
  await vi.advanceTimersByTimeAsync(4000);
  void add();
  expect(button.disabled).toBe(true);
  await vi.advanceTimersByTimeAsync(1100);
  expect([button.disabled, added()]).toMatchObject([false, [{ price: 100 }]]);
});

it.each<[what: string, draft: Partial<OperationDraft>, typed: Partial<OperationDraft>, expected: Partial<Operation>]>([
  ['a typed quantity and sum stay', { type: 'buy' }, { qty: 2, sum: 100 }, { qty: 2, price: 50 }],
  [
    'the typed cost of a deposit stays',
    { type: 'deposit', asset: 'USDT' },
    { qty: 2, price: 99 },
    { qty: 2, cost: 99 },
  ],
  ['the typed result of a conversion stays', { type: 'transfer', asset: 'USDT' }, { qty: 9, toQty: 3 }, { toQty: 3 }],
])('when another asset is selected, %s', (_, draft, typed, expected) => {
  const { editor } = trade(draft);
  app.prices = { ...app.prices, BTC: { p: 70_000, ts: Date.now() } };
  for (const [key, value] of Object.entries(typed)) editor.operationFormValues.setAmount(key as 'qty', value as number);
  editor.chooseAsset(draft.type === 'transfer' ? 'toAsset' : 'asset', 'BTC');
  expect(stored(editor)).toMatchObject(expected);
});

it('the exchange rate of a deposit belongs to its coin, and the market’s rate also to its day', () => {
  const { editor } = trade({ type: 'deposit', asset: 'USDT', cur: 'RUB', rub: 9500 });
  const { operationFormValues: values } = editor;
  const change = (make: () => void) => {
    make();
    return editor.buildOperation().op?.qty;
  };
  expect([
    change(() => values.setMarketRate(95)),
    change(() => values.chooseDay(addDays(getToday(), -1))),
    change(() => values.setAmount('rubRate', 95)),
    change(() => values.chooseDay(getToday())),
    change(() => editor.chooseAsset('asset', 'SOL')),
  ]).toEqual([100, undefined, 100, 100, undefined]);
  editor.stopListening();
});

it.each([
  ['exchange rate', { qty: 101, rubRate: 94.059406 }, { qty: 101, rubRate: 188.118812 }],
  ['number of units', { qty: 100, rubRate: 95 }, { qty: 200, rubRate: 95 }],
])(
  'if the amount paid for a deposit is corrected, the %s that followed from it does so again',
  (_, former, corrected) => {
    const paid = { asset: 'USDT', price: 1, cur: 'RUB', rub: 9500, time: '00:00' };
    const op = createOperation(getToday(), 'deposit', { ...paid, ...former });
    engine.set(createDiary({ ops: [op] }));
    const editor = new OperationEditor(document.createElement('div'), createDraftFromOperation(op), op);
    expect(editor.buildOperation().op).toMatchObject(former);
    editor.operationFormValues.setAmount('rub', 19_000);
    expect(stored(editor)).toMatchObject(corrected);
  },
);
