// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { engine } from '../../../diary/engine';
import { native } from '../../../foundation/native';
import { MINUTE } from '../../../foundation/time/durations';
import { $ } from '../../../foundation/ui/elements';
import { closeTopSheet } from '../../../foundation/ui/sheets/stack';
import { ex } from '../../../market/ex';
import { createLinkedDiary } from '../../fixture';
import { openOrderSheet } from './order-sheet';

vi.stubGlobal('fetch', () => Promise.reject(new Error('silent')));
// The sheet sets the focus after a moment. By then the tests may be over, and their document may no longer exist.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function openSheetOfTradingAccount(): void {
  engine.set(createLinkedDiary('okx', { hint: 'key' }));
  vi.spyOn(native, 'has').mockReturnValue(true);
  vi.spyOn(native, 'sync').mockReturnValue(JSON.stringify([{ id: 'k', ex: 'okx', hint: 'key', trade: true }]));
  openOrderSheet();
}

test('the price follows the market while the sheet is open, also if it was opened without a connection', async () => {
  const price = vi.spyOn(ex, 'price').mockRejectedValueOnce(new Error('offline'));
  price.mockResolvedValueOnce(60_000).mockResolvedValue(50_000);
  openSheetOfTradingAccount();
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect($('.api-balance')?.textContent).toMatch(/50\s000,00/);
  closeTopSheet();
  price.mockClear();
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(price).not.toHaveBeenCalled();
});

test('the Enter key never sends the amount and price of one coin for another', () => {
  const callHost = vi.spyOn(native, 'call').mockResolvedValue({ status: -1, text: '' });
  openSheetOfTradingAccount();
  $('[data-mode="type:limit"]')?.click();
  for (const [name, value] of Object.entries({ amount: '2', px: '50000', code: 'eth' })) {
    const field = $<HTMLInputElement>(`[data-f="${name}"]`);
    if (field) field.value = value;
  }
  $('[data-f="code"]')?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  expect(callHost.mock.calls.filter(([call]) => call === 'vaultTrade')).toEqual([]);
  expect($('.au-error')?.textContent).toContain('Введите количество');
});
