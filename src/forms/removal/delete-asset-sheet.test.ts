// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { createDiary, createOperation } from '../../diary/fixture';
import { addDays, getToday } from '../../foundation/time/days';
import { openAssetDeletionSheet } from './delete-asset-sheet';

vi.stubGlobal('fetch', () => Promise.reject(new Error('silent')));

it.each([
  [true, '0,6'],
  [false, '1'],
])('the conversion offered before an asset is deleted can be saved at once (categories on: %s)', (useCats, qty) => {
  const deposit = { asset: 'BTC', price: 60_000 };
  const doc = createDiary({
    ops: [
      createOperation(addDays(getToday(), -2), 'deposit', { ...deposit, qty: 0.4 }),
      createOperation(addDays(getToday(), -1), 'deposit', { ...deposit, qty: 0.6, cat: 'ETH' }),
    ],
  });
  doc.settings.useCats = useCats;
  engine.set(doc);
  app.prices = { BTC: { p: 70_000, ts: Date.now() } };
  document.body.innerHTML = '<div id="sheet-root"></div>';
  const closeAssetSheet = vi.fn<() => void>();
  openAssetDeletionSheet('BTC', closeAssetSheet);
  [...document.querySelectorAll('button')].find((button) => button.textContent === 'Конвертировать')?.click();
  // The sheet below would go on showing the converted units.
  expect(closeAssetSheet).toHaveBeenCalledOnce();
  expect(document.querySelector<HTMLInputElement>('[data-f=qty]')?.value).toBe(qty);
  expect([...document.querySelectorAll('[role=status]')].map((one) => one.textContent)).toEqual([]);
});
