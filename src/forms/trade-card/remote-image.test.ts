import { expect, test, vi } from 'vitest';
import { net } from '../../foundation/net';
import { fetchImageAsDataUrl } from './remote-image';

test.each([
  ['a lost connection', () => Promise.reject(new Error('offline')), true],
  ['a busy source', () => Promise.resolve({ status: 503, text: '' }), true],
  ['no answer at all', () => new Promise<never>(() => {}), true],
  ['no such picture', () => Promise.resolve({ status: 404, text: '' }), false],
])('after %s, a logo is requested again only if the failure may be temporary', async (what, first, again) => {
  vi.useFakeTimers();
  const url = `https://logos.example/${what}.svg`;
  vi.spyOn(net, 'get').mockImplementationOnce(first).mockResolvedValue({ status: 200, text: '<svg></svg>' });
  const asked = fetchImageAsDataUrl(url);
  await vi.advanceTimersByTimeAsync(6000);
  expect(await asked).toBeNull();
  expect((await fetchImageAsDataUrl(url)) !== null).toBe(again);
  vi.useRealTimers();
});
