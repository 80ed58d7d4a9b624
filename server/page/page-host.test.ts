// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';

/**
 * Runs the simulated native host from both its sides: the functions that the page calls on the
 * bridge, and those that a developer calls in the console. Each test gets a fresh host from `at`,
 * then checks what was logged, answered or passed on as an event.
 */
type Bridge = Record<string, (...args: unknown[]) => unknown>;

/**
 * Loads the simulated native host into a page with the URL query `search`. `bridge` has the functions that the page
 * calls, and `host` those that a developer can call in the browser's console. `told` returns what was logged to the
 * console.
 */
async function at(search: string) {
  // Without this, a second import would return the cached module, and its top-level code wouldn't
  // run again for the new `search`.
  vi.resetModules();
  vi.stubGlobal('location', { search });
  const told = vi.spyOn(console, 'debug').mockReturnValue();
  const resolve = vi.fn<(id: string, status: number) => void>();
  const page = globalThis as unknown as { QZAndroid: Bridge; host: Record<string, () => unknown> };
  Object.assign(page, { QZNative: { _resolve: resolve } });
  await import('../../tests/fakes/page-host');
  return { bridge: page.QZAndroid, host: page.host, resolve, told: () => JSON.stringify(told.mock.calls) };
}

// `QZNative` isn't a stubbed global, so it stays until the next `at` replaces it.
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  localStorage.clear();
});

test('the console shows what the page requests from its native host, and no secret', async () => {
  const { bridge, told } = await at('?host=android');
  const SECRET = 'hidden-5e7a';
  vi.stubGlobal('open', vi.fn<() => void>());
  bridge['vaultSave']?.('r1', 'okx', JSON.stringify({ key: SECRET, secret: SECRET, pass: SECRET }));
  bridge['secretWrite']?.('qz-account', SECRET);
  bridge['syncAlerts']?.(`{"token":"${SECRET}"}`);
  bridge['copyText']?.(SECRET);
  bridge['openUrl']?.(`otpauth://totp/a?secret=${SECRET}`);
  // `okx` must directly follow `vaultSave` in the logged call, so the request's id `r1` may not
  // stand between them.
  expect(told()).toMatch(/vaultSave","okx[^]*secretWrite","qz-account/);
  expect(told()).not.toContain(SECRET);
});

test('a file is picked in the browser’s own dialog', async () => {
  const { bridge, resolve } = await at('?host=windows');
  const listener = vi.fn<(...args: unknown[]) => void>();
  bridge['onNative']?.(listener);
  // A plain `function`, because `this` has to be the input that was clicked.
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
    expect(this.accept).toBe('image/*');
    Object.defineProperty(this, 'files', { value: [new File(['abc'], 'a.png')] });
    this.dispatchEvent(new Event('change'));
  });
  bridge['openDocuments']?.('r1', false, 'image/*');
  // The event only reports the id and the status 1; the content is then fetched with `take`.
  await vi.waitFor(() => expect(listener).toHaveBeenCalledWith('resolve', 'r1', 1));
  expect(JSON.parse(String(bridge['take']?.('r1')))).toEqual([{ name: 'a.png', data: btoa('abc') }]);
  expect(resolve).not.toHaveBeenCalled();
});

test.each(['android', 'windows'])('from the console of %s the app is left, comes back and steps back', async (kind) => {
  const { bridge, host } = await at(`?host=${kind}`);
  const heard: unknown[] = [];
  // Both ways of hearing an act fill one list, so an act that arrived by both would fail the test.
  bridge['onNative']?.((event: unknown) => heard.push(event));
  const QZ = {
    onPause: () => heard.push('pause'),
    onResume: () => heard.push('resume'),
    onBack: () => heard.push('back'),
  };
  vi.stubGlobal('QZ', QZ);
  for (const act of ['pause', 'resume', 'back']) host[act]?.();
  expect(heard).toEqual(['pause', 'resume', 'back']);
});
