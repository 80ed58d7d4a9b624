// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { closed, diary, op } from '../../diary/fixture';
import { addDays, dayNow } from '../../foundation/time/days';
import { OperationEditor } from './editor';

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
