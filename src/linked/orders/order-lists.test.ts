import { expect, test, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { native } from '../../foundation/native';
import { createLinkedDiary } from '../fixture';
import { fetchEarnPositions } from './order-lists';

const found = (...data: object[]) => ({ status: 200, text: JSON.stringify({ code: '0', data }) });
const SILENCE = { status: -1, text: 'timeout' };
const NOT_OFFERED = { status: 200, text: JSON.stringify({ code: '50030', msg: 'no permission' }) };

test.each([
  ['those of the product that answers', SILENCE, found({ ordId: '1', ccy: 'ETH', investData: [{ amt: '2' }] }), 1],
  ['an error and not an empty list', SILENCE, found(), 'error'],
  ['an empty list if the other product isn’t open to the account', NOT_OFFERED, found(), 0],
  ['an error if neither product answers', SILENCE, SILENCE, 'error'],
])('reading the coins in Earn and staking returns %s', async (_, savings, staking, outcome) => {
  engine.set(createLinkedDiary('okx', { hint: 'key' }));
  vi.spyOn(native, 'sync').mockReturnValue(JSON.stringify([{ id: 'k', ex: 'okx', hint: 'key' }]));
  vi.spyOn(native, 'has').mockReturnValue(true);
  vi.spyOn(native, 'call').mockImplementation(async (_call, _key, request) =>
    String(request).includes('savings') ? savings : staking,
  );
  expect(
    await fetchEarnPositions().then(
      (positions) => positions.length,
      () => 'error',
    ),
  ).toBe(outcome);
});
