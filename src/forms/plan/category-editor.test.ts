// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { createDiary, createOperation } from '../../diary/fixture';
import { getToday } from '../../foundation/time/days';
import { sleep } from '../../foundation/time/waiting';
import { openCategoryEditor } from './category-editor';

vi.stubGlobal('fetch', () => Promise.reject(new Error('silent')));
// The day doesn't change between two steps of a test.
vi.useFakeTimers({ toFake: ['Date'] });

async function press(text: string): Promise<void> {
  [...document.querySelectorAll('button')].findLast((button) => button.textContent?.trim() === text)?.click();
  await sleep(5);
}

function enter(selector: string, value: string, event: string): void {
  const field = document.querySelector<HTMLInputElement>(selector);
  if (field) field.value = value;
  field?.dispatchEvent(new Event(event, { bubbles: true }));
}

it('units for which the cash fund has too little money can be added to a category as a deposit', async () => {
  document.body.innerHTML = '<div id="sheet-root"></div>';
  engine.set(createDiary({ ops: [createOperation(getToday(), 'deposit', { asset: 'USDT', qty: 100, price: 1 })] }));
  app.prices = { BTC: { p: 500, ts: Date.now() } };
  openCategoryEditor('BTC');
  await press('Добавить актив');
  enter('.cat-parts select', 'BTC', 'change');
  enter('.cat-parts input.num', '2', 'input');
  await press('Сохранить');
  expect(document.querySelector('.alert-sheet')?.textContent).toMatch(/нужно 1\s000,00\s\$/);
  expect(engine.qtyNow()).toEqual({ USDT: 100 });
  await press('Пополнение портфеля');
  expect(engine.qtyNow()).toEqual({ USDT: 100, BTC: 2 });
  expect(engine.flowOn(getToday())).toBe(1100);
});
