// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { diary } from '../../diary/fixture';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { ex, type Ticker24 } from '../../market/ex';
import { AssetEditor } from './editor';

vi.stubGlobal('fetch', () => Promise.reject(new Error('silent')));

it.each([
  ['waits for what it costs now: its list of pairs may be hours old', null, true, 102],
  ['doesn’t wait where the price was typed', 99, false, 99],
])('a new coin’s purchase %s', async (_, typed, waits, price) => {
  engine.set(diary());
  const answers: ((quote: Ticker24) => void)[] = [];
  vi.spyOn(ex, 'ticker24').mockImplementation(() => new Promise((done) => void answers.push(done)));
  const element = document.body.appendChild(document.createElement('div'));
  const asset = { kind: 'market', source: 'aggregate', cat: 'ETH', color: '#000000' } as const;
  const editor = new AssetEditor(element, asset, true, true, { close() {} });
  editor.pick({ kind: 'pair', pair: { sym: 'SOLUSDT', base: 'SOL', p: 100, stock: false } });
  editor.entry.set('qty', 2);
  if (typed) editor.entry.set('price', typed);
  editor.draw();
  const button = document.createElement('button');
  const adding = editor.saveAtQuote({ closed: false, close() {} } as Sheet, button);
  expect([button.disabled, engine.get()?.ops.length]).toEqual(waits ? [true, 0] : [false, 1]);
  answers[0]?.({ sym: 'SOLUSDT', p: 102, open: null, ch24: null });
  await adding;
  expect(engine.get()?.ops).toMatchObject([{ qty: 2, price }]);
});
