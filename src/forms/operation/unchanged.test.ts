// @vitest-environment happy-dom
import { assert, asyncProperty, boolean, nat } from 'fast-check';
import { beforeAll, expect, it, vi } from 'vitest';
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { getCostBasis } from '../../diary/figures/cost-basis';
import { computeDiaryOn, createClosedDay, createCoin, createDiary, createOperation } from '../../diary/fixture';
import { anyHistory, TODAY } from '../../diary/any-history-fixture';
import { listInflowsAndOutflows } from '../../diary/ledger/flows';
import { OPERATION_TYPE_NAMES } from '../../diary/ledger/operations';
import type { Day, Diary, Operation, OperationType } from '../../diary/types';
import { ex } from '../../market/ex';
import { OperationEditor } from './operation-editor';
import { createDraftFromOperation } from './stored-draft';

beforeAll(() => {
  vi.spyOn(app, 'askAtOnce').mockResolvedValue();
  vi.spyOn(app, 'tvTick').mockResolvedValue();
  vi.spyOn(ex, 'klinesRange').mockResolvedValue([]);
  vi.useFakeTimers({ now: new Date(`${TODAY}T12:00`) });
  return () => vi.useRealTimers();
});

function figuresOf(doc: Diary): unknown {
  const book = computeDiaryOn(doc, TODAY);
  return {
    held: book.ledger.finalState,
    days: book.views.map((view) => ({ ...view })),
    costs: getCostBasis(book),
    money: listInflowsAndOutflows(book, null, null).map(({ key, flow }) => [key, flow]),
  };
}

it('opening any operation and saving it unchanged, or with its asset selected again, changes no figure', async () => {
  await assert(
    // Each run is awaited, so that a form's pending requests end before the next form opens.
    asyncProperty(anyHistory, nat(), boolean(), nat(2), async (doc, place, useCats, other) => {
      const stored = doc.ops[place % doc.ops.length];
      if (!stored) return;
      doc.settings.useCats = useCats;
      engine.set(doc);
      const editor = new OperationEditor(document.createElement('div'), createDraftFromOperation(stored), stored, true);
      editor.draw();
      const otherAsset = doc.assets[other]?.id ?? '';
      for (const field of ['asset', 'toAsset'] as const) {
        if (!stored[field]) continue;
        editor.chooseAsset(field, otherAsset);
        editor.draw();
        editor.chooseAsset(field, stored[field]);
        editor.draw();
      }
      const { op: saved } = editor.buildOperation();
      editor.stopListening();
      if (!saved) return;
      const ops = doc.ops.map((one) => (one === stored ? { ...saved, id: stored.id, t: saved.t ?? 0 } : one));
      expect(figuresOf({ ...doc, ops })).toEqual(figuresOf(doc));
    }),
    { numRuns: 300 },
  );
});

it.each(Object.keys(OPERATION_TYPE_NAMES) as OperationType[])(
  'a new comment and another day are stored for an operation of type %s',
  (type) => {
    const trade = { asset: 'BTC', toAsset: 'USDT', qty: 1, toQty: 9, price: 9, fund: 'ext', cat: 'BTC' };
    const rest = { value: 9, fromCat: 'BTC', toCat: 'ETH', parts: { BTC: 1 }, note: 'old' };
    const stored = createOperation('2024-03-12', type, { ...trade, ...rest });
    const ops = [createOperation('2024-03-01', 'deposit', { asset: 'BTC', qty: 9, price: 9, cat: 'BTC' }), stored];
    engine.set(createDiary({ ops, days: [createClosedDay('2024-03-05', { BTC: 9 })] }));
    const editor = new OperationEditor(document.createElement('div'), createDraftFromOperation(stored), stored, true);
    editor.operationFormValues.typed.note = 'new';
    editor.operationFormValues.chooseDay('2024-03-11');
    expect(editor.buildOperation().op).toMatchObject({ type, note: 'new', d: '2024-03-11' });
    editor.stopListening();
  },
);

it.each<[type: OperationType, price: number, then: number, more?: Partial<Operation>]>([
  ['buy', 1 / 500, 1 / 520],
  ['deposit', 1 / 500, 1 / 520],
  ['deposit', 1 / 500, 1 / 520, { cur: 'KZT', rub: 5_000_000, rubRate: 1 }],
  ['buy', 0.0021, 0.0021],
])(
  'currency moved to another day gets that day’s exchange rate unless its price was typed: %s at %d',
  (type, price, then, more) => {
    const doc = createDiary({
      days: [500, 520].map((KZT, i) => createClosedDay(`2024-03-0${4 + i}`, {}, { fxs: { KZT } })),
    });
    doc.assets.push(createCoin('KZT', { source: 'tv', tv: 'FX_IDC:KZTUSD', cur: 'USD', sym: null, logo: 'KZ' }));
    const stored = createOperation('2024-03-04', type, { asset: 'KZT', qty: 5_000_000, price, fund: 'ext', ...more });
    doc.ops.push(stored);
    engine.set(doc);
    const editor = new OperationEditor(document.createElement('div'), createDraftFromOperation(stored), stored, true);
    editor.draw();
    editor.operationFormValues.chooseDay('2024-03-05');
    editor.draw();
    editor.stopListening();
    expect(editor.buildOperation().op).toMatchObject({ d: '2024-03-05', qty: 5_000_000, price: then });
  },
);

it.each<
  [type: OperationType, d: Day, asset: string, price: number, another: string, its: number | undefined, found?: number]
>([
  ['deposit', TODAY, 'USDT', 1, 'BTC', 60_000],
  ['deposit', '2024-03-04', 'USDT', 1, 'BTC', undefined],
  ['income', '2024-03-04', 'BTC', 50_000, 'KZT', 1 / 500],
  ['buy', '2024-03-04', 'BTC', 50_000, 'KZT', 1 / 500],
  ['buy', '2024-03-04', 'BTC', 50_000, 'ETH', undefined, 50_000],
  ['buy', TODAY, 'KZT', 1 / 530, 'BTC', 60_000],
])(
  '%s of %s: the price of %s, %d, is replaced for another asset and restored with the original one',
  (type, d, asset, price, another, its, found) => {
    const days = ['2024-03-04', '2024-03-05'].map((day) =>
      createClosedDay(day, { BTC: 55_000 }, { fxs: { KZT: 500 } }),
    );
    const doc = createDiary({ days });
    doc.assets.push(createCoin('KZT', { source: 'tv', tv: 'FX_IDC:KZTUSD', cur: 'USD', sym: null }));
    const stored = createOperation(d, type, { asset, qty: 2, price, fund: 'ext', ...(found && { found }) });
    doc.ops.push(stored);
    engine.set(doc);
    // These live prices differ from the price at which the operation was entered.
    app.prices = { BTC: { p: 60_000, ts: Date.now() }, KZT: { p: 1 / 540, ts: Date.now() } };
    const editor = new OperationEditor(document.createElement('div'), createDraftFromOperation(stored), stored, true);
    const choose = (id: string) => {
      editor.chooseAsset('asset', id);
      editor.draw();
      return editor.buildOperation().op?.price;
    };
    expect([choose(another), choose(asset)]).toEqual([its, price]);
    editor.operationFormValues.chooseDay('2024-03-05');
    editor.draw();
    editor.operationFormValues.chooseDay(d);
    editor.draw();
    editor.stopListening();
    expect(editor.buildOperation().op?.price).toBe(price);
  },
);

it.each([
  [undefined, 'false'],
  [false, 'false'],
  [true, 'true'],
])('the income switch of a valuation shows how the ledger counts it if the stored value is %s', (income, on) => {
  const stored = createOperation(TODAY, 'valuation', { cat: 'BTC', value: 5, ...(income !== undefined && { income }) });
  engine.set(createDiary({ ops: [stored] }));
  const element = document.createElement('div');
  const editor = new OperationEditor(element, createDraftFromOperation(stored), stored, true);
  editor.draw();
  editor.stopListening();
  expect(element.querySelector('[data-income]')?.getAttribute('aria-checked')).toBe(on);
});
