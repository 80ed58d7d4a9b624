// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { createClosedDay, createCoin, createDiary, createOperation } from '../../diary/fixture';
import type { Asset } from '../../diary/types';
import { addDays, getToday } from '../../foundation/time/days';
import { sleep } from '../../foundation/time/waiting';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { captureToasts } from '../../foundation/ui/toasts-fixture';
import { ex } from '../../market/ex';
import type { OperationDraft } from '../draft/operation-draft';
import { bindOperationForm } from './operation-form-events';
import { OperationEditor } from './operation-editor';

vi.stubGlobal('fetch', () => Promise.reject(new Error('silent')));

const UNTOLD = 'Нет котировки для этого актива';
const HELD = createCoin('BTC');
/** An asset for which the diary has no price before today. */
const LATER = createCoin('SOL', { source: 'okx' });
const MANUAL = { ...createCoin('FLAT'), kind: 'manual', sym: null } satisfies Asset;

let day = addDays(getToday(), -20);
let answer: (price?: number) => void = () => {};

beforeEach(() => {
  // Past prices are cached, so each test uses a day of its own.
  day = addDays(day, -1);
  const ops = [createOperation(day, 'deposit', { asset: 'BTC', qty: 1, price: 50_000 })];
  const doc = createDiary({ ops, days: [createClosedDay(day, { BTC: 50_000 })] });
  doc.assets.push(LATER, MANUAL);
  engine.set(doc);
  app.prices = { BTC: { p: 90_000, ts: Date.now() }, SOL: { p: 200, ts: Date.now() }, FLAT: { p: 7, ts: Date.now() } };
  const told = new Promise<number | undefined>((done) => (answer = done));
  vi.spyOn(ex, 'klinesRange').mockImplementation(async (_market, _tf, t = 0) => {
    const p = await told;
    return p ? [{ t, o: p, h: p, l: p, c: p, v: 1 }] : [];
  });
});
afterEach(() => void vi.restoreAllMocks());

function open(draft: Partial<OperationDraft>) {
  const element = document.body.appendChild(document.createElement('div'));
  const editor = new OperationEditor(element, { type: 'buy', d: day, time: '12:00', ...draft });
  bindOperationForm(editor);
  editor.draw();
  const field = (key: string) => element.querySelector(`[data-f=${key}]`) as HTMLInputElement;
  return {
    toasts: captureToasts(),
    price: () => field('price').value,
    enter(key: string, value: string) {
      field(key).value = value;
      field(key).dispatchEvent(new Event('input', { bubbles: true }));
    },
    press: (what: string) => element.querySelector<HTMLElement>(`[data-do=${what}]`)?.click(),
    add: () =>
      editor.saveWithCurrentPrice(
        { closed: false, close: () => editor.stopListening() } as Sheet,
        document.createElement('button'),
      ),
  };
}

it.each<[what: string, asset: Asset, told: number | undefined, typed: string, price: string, said: string[]]>([
  ['the price of that day', LATER, 100, '', '100', []],
  ['nothing if no price is found', LATER, undefined, '', '', [UNTOLD]],
  ['nothing if a price is typed meanwhile', LATER, 100, '95', '95', []],
  ['the closing price in the diary', HELD, undefined, '', '50000', []],
  ['the last known price of an asset without a market', MANUAL, undefined, '', '7', []],
])('for an earlier day, the market price button fills in %s', async (_, { id }, told, typed, price, said) => {
  const form = open({ asset: id });
  form.press('market');
  if (typed) form.enter('price', typed);
  answer(told);
  await sleep(5);
  expect([form.price(), form.toasts]).toEqual([price, said]);
});

it.each([
  ['waits for the prices of that day and uses them', 100, [{ toQty: 250 }], []],
  ['isn’t saved if a price of that day is missing', undefined, [], [UNTOLD]],
])('a conversion dated in the past %s', async (_, told, stored, said) => {
  const form = open({ type: 'transfer', asset: 'BTC', toAsset: 'SOL' });
  form.enter('qty', '0.5');
  const adding = form.add();
  await sleep(5);
  expect(engine.get()?.ops).toHaveLength(1);
  answer(told);
  await adding;
  await sleep(5);
  expect([engine.get()?.ops.slice(1), form.toasts.filter((text) => text === UNTOLD)]).toMatchObject([stored, said]);
});
