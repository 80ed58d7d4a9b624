import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createHost, type Host, type HostOptions } from '../../tests/fakes/simulated-host';

const spy = () => vi.fn<(...args: unknown[]) => void>();

/**
 * Loads the module in a native host with these options, or in a browser if `options` is null. Each test must load the
 * module again, because it looks for the host only while loading.
 */
async function inside(options: HostOptions | null) {
  vi.resetModules();
  const host = options && createHost(options);
  vi.stubGlobal('QZAndroid', host?.bridge);
  vi.stubGlobal('QZ', undefined);
  const { native, callNativeWithTimeout } = await import('./native');
  const { QZ } = await import('./qz');
  return { native, nativeTimed: callNativeWithTimeout, QZ, host: host as Host };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('without a native host, calls fail at once without throwing, and synchronous ones return undefined', async () => {
  const { native } = await inside(null);
  expect(native).toMatchObject({ available: false, desktop: false, hiddenWin: false });
  expect(native.has('http')).toBe(false);
  expect(native.sync('readFile', 'qz-diary.json')).toBeUndefined();
  expect(await native.call('http', 'https://example.org/')).toMatchObject({
    status: -1,
    text: expect.any(String) as string,
  });
});

test.each(['android', 'windows'] as const)(
  '%s: a call returns the host’s result, and fails when the host lacks the operation',
  async (kind) => {
    const log = spy();
    const { native } = await inside({
      kind,
      lacks: ['shareText'],
      log,
      answer: {
        openDocuments: () => ({ status: 1, text: '[]' }),
        takeLink: () => {
          throw new Error('broken');
        },
      },
    });
    expect(native).toMatchObject({ available: true, desktop: kind === 'windows' });
    expect(await native.call('openDocuments', true)).toEqual({ status: 1, text: '[]' });
    expect(log).toHaveBeenCalledWith('openDocuments', [true]);
    expect(native.has('shareText')).toBe(false);
    expect((await native.call('shareText', 'a', 'b')).status).toBe(-1);
    expect(native.sync('takeLink')).toBeUndefined();
  },
);

test('results are matched to their calls in any order, only once, and also when they arrive during the call', async () => {
  const ids: string[] = [];
  const { native, host } = await inside({ kind: 'windows' });
  host.bridge['ask'] = (id) => void ids.push(String(id));
  const first = native.call('ask');
  const second = native.call('ask');
  const take = vi.spyOn(host.bridge, 'take');
  host.finish('r0_0', { status: 1 });
  host.finish(ids[1] ?? '', { status: 2, text: 'two' });
  host.finish(ids[0] ?? '', { status: 1, text: 'one' });
  host.finish(ids[0] ?? '', { status: 9, text: 'again' });
  expect(await Promise.all([first, second])).toEqual([
    { status: 1, text: 'one' },
    { status: 2, text: 'two' },
  ]);
  expect(take).toHaveBeenCalledTimes(2);

  host.bridge['now'] = (id) => host.finish(String(id), { status: 3 });
  expect(await native.call('now')).toEqual({ status: 3, text: null });
});

test('a call with a time limit fails one second after the limit when the host doesn’t answer', async () => {
  const { native, nativeTimed: callNativeWithTimeout, host } = await inside({ kind: 'android' });
  host.bridge['silent'] = () => {};
  const settled = spy();
  void callNativeWithTimeout(12_000, 'silent').then(settled);
  void callNativeWithTimeout(0, 'silent').then(settled);
  await vi.advanceTimersByTimeAsync(12_999);
  expect(settled).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(settled.mock.calls).toEqual([[{ status: -1, text: 'timeout 12 s' }]]);
  await vi.advanceTimersByTimeAsync(100_000);
  expect(settled).toHaveBeenCalledTimes(1);
  expect(native.available).toBe(true);
});

test('calls to the host have a time limit, except for a file dialog, which waits for the user', async () => {
  const { native, host } = await inside({ kind: 'android' });
  const settled = spy();
  for (const name of ['tvHistory', 'bioAuth', 'saveDocument']) {
    host.bridge[name] = () => {};
    void native.call(name).then(({ status }) => settled(name, status));
  }
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(settled.mock.calls).toEqual([
    ['tvHistory', -1],
    ['bioAuth', -1],
  ]);
});

test('events of the Windows program reach the page, also when a handler is missing or throws', async () => {
  const { native, QZ, host } = await inside({ kind: 'windows' });
  const heard: unknown[] = [];
  for (const event of ['win:pause', 'win:resume'] as const)
    QZ.on(event, () => void heard.push(event, native.hiddenWin));
  host.tell('pause');
  host.tell('resume');
  expect(heard).toEqual(['win:pause', true, 'win:resume', false]);

  const oauthLink = spy();
  const changed = spy();
  Object.assign(QZ, {
    server: { oauthLink },
    net: { changed },
    onBack: spy(),
    openAlerts: spy(),
    onUpdateProgress: spy(),
    onPause: () => {
      throw new Error('broken');
    },
  });
  host.tell('link');
  host.tell('link', 'jovimar://oauth?code=1');
  expect(oauthLink.mock.calls).toEqual([[''], ['jovimar://oauth?code=1']]);
  for (const event of ['back', 'openAlerts', 'netChanged', 'something new']) host.tell(event);
  host.tell('updateProgress', 5, 10);
  expect(QZ.onUpdateProgress).toHaveBeenCalledWith(5, 10);
  expect(changed).toHaveBeenCalledWith('windows');
  expect(QZ.onBack).toHaveBeenCalledOnce();
  expect(QZ.openAlerts).toHaveBeenCalledOnce();

  expect(() => host.tell('pause')).toThrow('broken');
  expect(heard.slice(4)).toEqual(['win:pause', true]);
});
