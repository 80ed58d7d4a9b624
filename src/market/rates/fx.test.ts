import { expect, test, vi } from 'vitest';
import { native } from '../../foundation/native';
import { fx } from './fx';

const has = vi.spyOn(native, 'has');
const call = vi.spyOn(native, 'call');

test('exchanger quotes are read on the device only by the Android app', async () => {
  has.mockReturnValue(false);
  await expect(fx.bestchange()).rejects.toThrow('Курс BestChange доступен в приложении Android');

  has.mockReturnValue(true);
  call.mockResolvedValue({ status: 1, text: '{"ts":1,"buy":{"rate":"8l,4"},"sell":{"rate":91,"exch":"Obmen"}}' });
  expect(await fx.bestchange()).toEqual({ ts: 1, sell: { rate: 91, exch: 'Obmen' } });
  expect(call).toHaveBeenCalledWith('bestchange', 5000);
});

test.each([
  [{ status: -1, text: 'no network' }, 'no network'],
  [{ status: -1, text: null }, 'BestChange'],
  [{ status: 1, text: '{"ts":1}' }, 'BestChange'],
  [{ status: 1, text: '{"buy":{"rate":85},"sell":{"rate":848}}' }, 'BestChange'],
  [{ status: 1, text: 'null' }, 'BestChange'],
  [{ status: 1, text: '{"buy":{"rate":0},"sell":7}' }, 'BestChange'],
  [{ status: 1, text: '{bro' }, 'BestChange'],
])('the response %j is an error', async (answer, message) => {
  has.mockReturnValue(true);
  call.mockResolvedValue(answer);
  await expect(fx.bestchange(100)).rejects.toThrow(message);
});
