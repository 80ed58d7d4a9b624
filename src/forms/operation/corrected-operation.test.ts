// @vitest-environment happy-dom
import { assert, constantFrom, integer, property, record } from 'fast-check';
import { beforeAll, expect, it, vi } from 'vitest';
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { createCoin, createDiary, createOperation } from '../../diary/fixture';
import type { NewOperation, Operation, OperationType } from '../../diary/types';
import { addDays, getToday } from '../../foundation/time/days';
import { OperationEditor } from './operation-editor';
import { createDraftFromOperation } from './stored-draft';

beforeAll(() => {
  // The day doesn't change between two steps of a test.
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.stubGlobal('fetch', () => Promise.reject(new Error('silent')));
  vi.spyOn(app, 'askAtOnce').mockResolvedValue();
  const before = addDays(getToday(), -1);
  const doc = createDiary({
    ops: [
      createOperation(before, 'deposit', { asset: 'USDT', qty: 9_000_000, price: 1 }),
      createOperation(before, 'deposit', { asset: 'BTC', qty: 9, price: 50_000 }),
      createOperation(before, 'deposit', { asset: 'ETH', qty: 9, price: 2000, cat: 'BTC' }),
      createOperation(before, 'deposit', { asset: 'SOL', qty: 9, price: 2000 }),
    ],
  });
  doc.assets.push(createCoin('SOL', { cat: 'ETH', ex: 'okx' }));
  engine.set(doc);
  app.prices = {
    BTC: { p: 60_000, ts: Date.now() },
    ETH: { p: 2500, ts: Date.now() },
    SOL: { p: 100, ts: Date.now() },
  };
});

interface Choices {
  asset?: string;
  toAsset?: string;
  qty?: number;
}

/** Makes choices in the form of a new or a stored operation. Returns what would be stored, without its time. */
function fillIn(type: OperationType, { asset, toAsset, qty }: Choices, stored?: Operation): NewOperation {
  const draft = stored ? createDraftFromOperation(stored) : { type, d: getToday(), time: '00:00' };
  const editor = new OperationEditor(document.createElement('div'), draft, stored, Boolean(stored));
  editor.draw();
  if (qty) editor.operationFormValues.setAmount('qty', qty);
  if (asset) editor.chooseAsset('asset', asset);
  if (toAsset) editor.chooseAsset('toAsset', toAsset);
  editor.draw();
  editor.stopListening();
  const { op, problem } = editor.buildOperation();
  if (!op) throw new Error(JSON.stringify(problem));
  return { ...op, t: 0, time: '' };
}

const coin = constantFrom('BTC', 'ETH', 'SOL');
const choices = record({ asset: coin, toAsset: coin, qty: integer({ min: 1, max: 9 }) }, { requiredKeys: [] });

it('a corrected operation is stored as if it had been entered correctly at once', () => {
  const types = ['buy', 'sell', 'transfer', 'deposit', 'withdraw', 'income', 'loss'] as const;
  assert(
    property(constantFrom(...types), choices, choices, (type, first, corrections) => {
      const stored = engine.addOp(fillIn(type, { qty: 1, ...first }));
      const corrected = fillIn(type, corrections, stored);
      engine.removeOp(stored.id);
      expect(corrected).toMatchObject(fillIn(type, { qty: 1, ...first, ...corrections }));
    }),
    { numRuns: 40 },
  );
});
