// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { closed, coin, diary, op, USDT } from '../../diary/fixture';
import type { Op } from '../../diary/types';
import { addDays, dayNow } from '../../foundation/time/days';
import { DAY } from '../../foundation/time/durations';
import { OperationEditor } from './editor';
import { storeOperation } from './store';
import { storedDraft } from './stored-draft';

vi.stubGlobal('fetch', () => Promise.reject(new Error('silent')));

it('who buys a coin again that was sold long ago pays what it costs now, unless a price was typed', () => {
  vi.spyOn(app, 'tick').mockResolvedValue();
  const [then, d] = [addDays(dayNow(), -200), dayNow()];
  engine.set(diary({ ops: [op(then, 'deposit', { asset: 'USDT', qty: 9 })], days: [closed(then, { ETH: 3000 })] }));
  const editor = new OperationEditor(document.createElement('div'), { type: 'buy', d, time: '12:00', asset: 'ETH' });
  const priceAt = (quote?: number) => {
    app.prices = quote ? { ETH: { p: quote, ts: Date.now() } } : {};
    editor.draw();
    return editor.entry.draft.price;
  };
  expect([priceAt(), priceAt(4000), priceAt(4001)]).toEqual([3000, 4000, 4000]);
  priceAt();
  editor.entry.set('price', 3900);
  expect(priceAt(4002)).toBe(3900);
  editor.leave();
});

/** Whoever told so did it so long ago. */
function quote(euro: number, ago = 0): void {
  const ts = Date.now() - ago;
  engine.setFxLive('EUR', 'cb', { value: 1 / euro, date: '', src: 'yahoo', ts });
  app.prices = { EUR: { p: euro, ts }, ETH: { p: 4000, ts } };
}

function stored(editor: OperationEditor): Op {
  editor.draw();
  const { op: made, problem } = editor.outcome();
  editor.leave();
  if (!made) throw new Error(problem.text);
  return storeOperation(made, []);
}

const EURO = coin('EUR', { source: 'tv', tv: 'FX_IDC:EURUSD', cur: 'USD', sym: null });

it('the first euros after weeks cost what they do now, and not what was heard then', () => {
  engine.set(diary({ assets: [USDT, EURO], ops: [op(dayNow(), 'deposit', { asset: 'USDT', qty: 9 })] }));
  quote(1.1, 11 * DAY);
  const editor = new OperationEditor(document.createElement('div'), {
    type: 'buy',
    d: dayNow(),
    time: '12:00',
    asset: 'EUR',
  });
  editor.draw();
  const old = editor.entry.draft.price;
  quote(1.2);
  editor.draw();
  expect([old, editor.entry.draft.price]).toEqual([expect.closeTo(1.1), expect.closeTo(1.2)]);
  editor.leave();
});

it.each([
  ['euros that came count at the rate of their own day', 'deposit', 'EUR', null, 1.1],
  ['so do euros that were bought', 'buy', 'EUR', null, 1.1],
  ['a coin that came counts at what the diary knows of its day', 'withdraw', 'ETH', null, undefined],
  ['a typed price stays', 'deposit', 'EUR', 1.15, 1.15],
  ['so does what a coin was traded at', 'buy', 'ETH', null, 4000],
] as const)('where the day is corrected, %s', (_, type, asset, typed, expected) => {
  vi.spyOn(app, 'tick').mockResolvedValue();
  const [yesterday, today] = [addDays(dayNow(), -1), dayNow()];
  const ops = ['EUR', 'ETH'].map((id) => op(addDays(yesterday, -1), 'deposit', { asset: id, qty: 99, price: 1 }));
  const days = [closed(yesterday, { EUR: 1.1, ETH: 3000 }, { fxs: { EUR: 1 / 1.1 } })];
  const doc = diary({ ops, days });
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
  form.entry.set('qty', 5);
  if (typed) form.entry.set('price', typed);
  const entered = stored(form);
  expect(entered).toMatchObject({ price: typed ?? (asset === 'EUR' ? 1.2 : 4000) });
  quote(1.21);
  const again = new OperationEditor(document.createElement('div'), storedDraft(entered), entered, true);
  again.entry.chooseDay(yesterday);
  expect(stored(again).price).toEqual(expected);
});
