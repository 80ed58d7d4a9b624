// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { engine } from '../../../diary/engine';
import { native } from '../../../foundation/native';
import { $ } from '../../../foundation/ui/elements';
import { createLinkedDiary } from '../../fixture';
import { openOrderSheet } from './order-sheet';

vi.stubGlobal('fetch', () => Promise.reject(new Error('silent')));

test('the Enter key never sends the amount and price of one coin for another', () => {
  engine.set(createLinkedDiary('okx', { hint: 'key' }));
  vi.spyOn(native, 'has').mockReturnValue(true);
  vi.spyOn(native, 'sync').mockReturnValue(JSON.stringify([{ id: 'k', ex: 'okx', hint: 'key', trade: true }]));
  const callHost = vi.spyOn(native, 'call').mockResolvedValue({ status: -1, text: '' });
  openOrderSheet();
  $('[data-mode="type:limit"]')?.click();
  for (const [name, value] of Object.entries({ amount: '2', px: '50000', code: 'eth' })) {
    const field = $<HTMLInputElement>(`[data-f="${name}"]`);
    if (field) field.value = value;
  }
  $('[data-f="code"]')?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  expect(callHost.mock.calls.filter(([call]) => call === 'vaultTrade')).toEqual([]);
  expect($('.au-error')?.textContent).toContain('Введите количество');
});
