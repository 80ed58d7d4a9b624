// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { createHost } from '../../tests/fakes/simulated-host';
import type { SymbolSearchResult } from './pictures/logos/search';

type Search = (text: string) => Promise<SymbolSearchResult[]>;

/**
 * Outlives the module reloads within a test, as the storage of a real device outlives a page.
 */
const device = new Map<string, string>();

/** Loads the logos module again, as a reloaded page does. Files stored on the device by earlier calls still exist. */
async function fresh(search?: Search) {
  // The imports below must be dynamic and come after this reset and the stubs. A static import
  // would keep the state of the first load.
  vi.resetModules();
  vi.stubGlobal('QZ', undefined);
  vi.stubGlobal('QZAndroid', createHost({ kind: 'android', store: device }).bridge);
  const { QZ } = await import('./qz');
  const { store } = await import('./store');
  // This module connects the storage with the diary, which must happen before the storage is opened.
  await import('../app/pf');
  await store.open();
  // Without `search` there is no `QZ.tv` at all, so such tests see only what the module knows by
  // itself.
  QZ.tv = search && ({ search, isCrypto: ({ type }: SymbolSearchResult) => type === 'spot' } as typeof QZ.tv);
  const { logos } = await import('./logos');
  return { logos, QZ, store };
}

/**
 * The symbol is the part after the colon: "BINANCE:BTCUSDT" gives "BTCUSDT".
 */
function found(tv: string, logo: string | null, type = 'stock'): SymbolSearchResult {
  return { tv, symbol: tv.split(':')[1] ?? '', logo, type, typespecs: '' };
}

/**
 * The picture must be in the document, because `logos.err` may replace it with letters there.
 */
function image(markup: { toString(): string }): HTMLImageElement {
  document.body.innerHTML = markup.toString();
  const picture = document.querySelector('img');
  if (!picture) throw new Error('no picture');
  return picture;
}

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  // Otherwise the failed images and found logos of one test would change the addresses in the
  // next.
  device.clear();
});

test('a coin tries its images one after another, then shows letters and searches for a logo on TradingView', async () => {
  const search = vi.fn<Search>().mockResolvedValue([found('BINANCE:BTCUSDT', 'crypto/XTVCBTC', 'spot')]);
  const { logos, QZ } = await fresh(search);
  const announced = vi.fn<() => void>();
  QZ.on('logos', announced);
  const asset = { id: 'BTC', ticker: 'BTC' };

  const picture = image(logos.html(asset));
  const first = picture.src;
  expect(first).toMatch(/currency\/icon\/btc\.png$/);
  // The test reports the failure itself. The first one only moves the same element on to the next
  // address, and the search waits until the second fails.
  logos.err(picture);
  expect(picture.src).toMatch(/icons\/btc@2x\.png$/);
  expect(search).not.toHaveBeenCalled();
  logos.err(picture);
  expect(document.querySelector('img')).toBeNull();

  // The search runs in the background, and the event announces its end. After that the found logo
  // is the only address left.
  await expect.poll(() => announced).toHaveBeenCalledOnce();
  expect(search).toHaveBeenCalledWith('BTCUSDT');
  expect(logos.urls(asset)).toEqual([expect.stringMatching(/crypto\/XTVCBTC\.svg$/)]);
});

test('an image that failed to load isn’t tried again for a week, also on later pages', async () => {
  const { logos } = await fresh();
  const address = logos.urls({ ticker: 'ETH' })[0] ?? '';
  logos.markBad(address);
  // The second `fresh` has new modules but the same device, so the failure must have been stored
  // there.
  expect((await fresh()).logos.urls({ ticker: 'ETH' })).not.toContain(address);
  // Eight days are just over the week. Only `Date` is faked, so that timers used while the modules
  // load and the storage opens still run.
  vi.useFakeTimers({ now: Date.now() + 8 * 86_400_000, toFake: ['Date'] });
  expect((await fresh()).logos.urls({ ticker: 'ETH' })).toContain(address);
});

test('images that fail while the device is offline are tried again', async () => {
  const { logos } = await fresh();
  const online = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  const before = logos.urls({ ticker: 'SOL' });
  // While offline a failure says nothing about the image, so none of these may be remembered.
  for (const address of before) logos.markBad(address);
  online.mockRestore();
  expect(logos.urls({ ticker: 'SOL' })).toEqual(before);
});

test.each([
  ['a share token of a known company', { ticker: 'NVDAon' }, /\/nvidia\.svg$/],
  ['another spelling of a share token', { ticker: 'XNVDA' }, /\/nvidia\.svg$/],
  ['a third spelling of a share token', { ticker: 'NVDAX' }, /\/nvidia\.svg$/],
  ['a national currency', { ticker: 'RUB' }, /country\/RU\.svg$/],
  ['an asset with a logo id', { ticker: 'BTC', logo: 'crypto/XTVCBTC' }, /crypto\/XTVCBTC\.svg$/],
])('%s has its logo without a search', async (_, asset, address) => {
  // `fresh` gets no search here, and the list must hold exactly one address.
  expect((await fresh()).logos.urls(asset)).toEqual([expect.stringMatching(address)]);
});

test('only a valid logo id is put into an image’s URL', async () => {
  const { logos } = await fresh();
  // Path steps, spaces, quotes and an id of 121 characters all give empty markup.
  for (const id of ['../../secret', 'a b', 'x"onerror="', 'a'.repeat(121), ''])
    expect(logos.img(id).toString()).toBe('');
  // An asset from TradingView with an invalid id gets no address at all, rather than that of a
  // coin image.
  expect(logos.urls({ ticker: 'AAPL', source: 'tv', logo: '../x' })).toEqual([]);
});

test('the logos for a list of instruments are searched two at a time', async () => {
  let running = 0;
  let most = 0;
  const { logos, QZ } = await fresh(async (text) => {
    // Counts the searches under way and keeps the highest number. The pause below lets them
    // overlap; without it the limit of two might never be reached.
    most = Math.max(most, ++running);
    await new Promise((done) => setTimeout(done, 1));
    running--;
    return [found(`NYSE:${text}`, `logo-${text}`)];
  });
  const announced = vi.fn<() => void>();
  QZ.on('logos:quotes', announced);
  const items = Array.from({ length: 12 }, (_, i) => ({ src: 'tv', sym: `NYSE:T${i}`, name: `T${i}` }));
  // Each instrument is requested twice in a row, while its first search may still be waiting or
  // running.
  for (const item of [...items, ...items]) logos.quote(item);
  await expect.poll(() => announced.mock.calls.length).toBeGreaterThanOrEqual(12);
  expect(most).toBe(2);
  await expect.poll(() => logos.quote(items[11]).toString()).toContain('logo-T11.svg');
});

test('a logo found on TradingView is stored in the diary, and a search without a result isn’t repeated at once', async () => {
  // The first result has no logo and must be passed over for the second.
  const search = vi.fn<Search>().mockResolvedValue([found('MOEX:SBER', null), found('MOEX:SBER', 'sber')]);
  const { logos, store } = await fresh(search);
  const save = vi.spyOn(store, 'save').mockImplementation(() => {});
  const asset: { id: string; source: string; tv: string; logo?: string } = { id: 'a1', source: 'tv', tv: 'MOEX:SBER' };
  // Both calls start before a result is there, yet they must share one search. Its text is "SBER",
  // without the exchange.
  await Promise.all([logos.resolve(asset), logos.resolve(asset)]);
  expect(search.mock.calls).toEqual([['SBER']]);
  // The logo is written into the asset object that the caller passed.
  expect(asset.logo).toBe('sber');
  expect(save).toHaveBeenCalled();

  const unknown = { id: 'a2', ticker: 'SPYon' };
  // "SPYon" is searched as "SPY". The mock still answers with MOEX:SBER, which doesn't fit, so
  // this counts as no result, and the second call must not search again.
  await logos.resolve(unknown);
  await logos.resolve(unknown);
  expect(search.mock.calls.slice(1)).toEqual([['SPY']]);
});
