/*
 * Checks which decoded pictures are kept, when their bitmaps are closed and what is drawn if
 * decoding fails. The album and the browser's decoding functions are replaced by stubs. In the
 * first test each decode waits until `finish` resolves it, so the test chooses the order in which
 * pictures arrive.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { PictureCache } from './picture-cache';
import { createDecodedPictures } from './decoded-pictures';

afterEach(() => vi.unstubAllGlobals());

/**
 * Its files are ready at once, so a "loading" result can only come from a picture that isn't
 * decoded yet.
 */
const album: PictureCache = {
  get: (name) => ({ src: name }) as HTMLImageElement,
  getLoadingState: () => 'ready',
  waitUntilSettled: async () => {},
  isRequested: () => true,
};

/**
 * A timer runs after the pending promise callbacks. Without this wait, `finish` could look for a
 * decode that hasn't begun, and `?.` would silently skip it.
 */
const turn = (): Promise<void> => new Promise((done) => setTimeout(done));

test('only requested pictures stay decoded, and one that is decoded too late is released without a notification', async () => {
  const decodes = new Map<string, (bitmap: object) => void>();
  const closed: string[] = [];
  vi.stubGlobal('fetch', async (src: string) => ({ blob: async () => src }));
  vi.stubGlobal('createImageBitmap', (name: string) => new Promise((done) => decodes.set(name, done)));
  async function finish(name: string): Promise<void> {
    await turn();
    decodes.get(name)?.({ name, close: () => closed.push(name) });
    await turn();
  }
  const onLoaded = vi.fn<() => void>();
  const prints = createDecodedPictures(album, onLoaded);

  prints.hold(['late', 'day']);
  await finish('day');
  // This drops "late" while it has no bitmap to close, so `develop` must close it on arrival.
  prints.hold(['day', 'night']);
  await finish('late');
  expect([prints.getLoadingState(['day', 'night']), prints.get('night'), closed]).toEqual(['loading', null, ['late']]);
  expect(onLoaded).not.toHaveBeenCalled();

  await finish('night');
  expect([prints.getLoadingState(['day', 'night']), prints.get('night')]).toMatchObject(['ready', { name: 'night' }]);
  expect(onLoaded).toHaveBeenCalledOnce();
  prints.release();
  // "day" was held before "night", so it is closed first.
  expect([closed, prints.get('day')]).toEqual([['late', 'day', 'night'], null]);
});

test.each([
  ['the file can’t be read', () => Promise.reject(new TypeError('a folder')), async () => ({})],
  ['the browser makes no bitmaps', async () => new Response(''), undefined],
])('the image element is drawn when %s', async (_, fetch, createImageBitmap) => {
  vi.stubGlobal('fetch', fetch);
  vi.stubGlobal('createImageBitmap', createImageBitmap);
  const onLoaded = vi.fn<() => void>();
  const prints = createDecodedPictures(album, onLoaded);
  prints.hold(['day']);
  await expect.poll(() => onLoaded).toHaveBeenCalled();
  expect([prints.getLoadingState(['day']), prints.get('day')]).toEqual(['ready', { src: 'day' }]);
});
