// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { createCoin, createDiary } from '../../diary/fixture';
import { getToday } from '../../foundation/time/days';
import { installAmbiguousNumberHints } from '../../foundation/ui/number-field-hints';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { captureToasts } from '../../foundation/ui/toasts-fixture';
import { bindOperationForm } from './operation-form-events';
import { OperationEditor } from './operation-editor';

vi.stubGlobal('fetch', () => Promise.reject(new Error('silent')));

it('an amount typed with a currency sign is accepted only if the sign belongs to the chosen asset', async () => {
  installAmbiguousNumberHints();
  const toasts = captureToasts();
  const doc = createDiary();
  doc.assets.push(createCoin('PLN', { source: 'tv', tv: 'FX_IDC:PLNUSD', cur: 'USD', sym: null }));
  engine.set(doc);
  app.prices = { PLN: { p: 0.27, ts: Date.now() } };
  const element = document.body.appendChild(document.createElement('div'));
  const editor = new OperationEditor(element, { type: 'deposit', d: getToday(), time: '00:00', asset: 'USDT' });
  bindOperationForm(editor);
  editor.draw();
  const enter = (key: string, value: string, event: 'input' | 'change'): void => {
    const field = element.querySelector(`[data-f=${key}]`) as HTMLInputElement;
    field.value = value;
    field.dispatchEvent(new Event(event, { bubbles: true }));
  };
  const entered = () => [
    editor.operationFormValues.typed.qty,
    element.querySelector<HTMLInputElement>('[data-f=qty]')?.value,
  ];

  const save = () =>
    editor.saveWithCurrentPrice({ closed: false, close() {} } as Sheet, document.createElement('button'));

  enter('qty', '20 000,00 zł', 'input');
  await save();
  expect([toasts, engine.get()?.ops, entered()]).toEqual([['Укажите сумму в USDT'], [], [NaN, '20 000,00 zł']]);

  // The matching asset may be chosen after the amount was typed.
  enter('asset', 'PLN', 'change');
  expect(entered()).toEqual([20_000, '20 000,00 zł']);
  enter('asset', 'USDT', 'change');
  expect(entered()).toEqual([20_000, '20000']);
  // The text is typed letter by letter, and the field must not change it while "USDT" is incomplete.
  enter('qty', '', 'input');
  for (const letter of '5 USDT') enter('qty', entered()[1] + letter, 'input');
  expect(entered()).toEqual([5, '5 USDT']);

  enter('qty', '$68,400', 'input');
  await save();
  expect([toasts[1], engine.get()?.ops, entered()]).toEqual(['Какое это число: 68400 или 68,4?', [], [NaN, '$68,400']]);
});
