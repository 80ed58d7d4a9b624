// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createHost } from '../../../../tests/fakes/simulated-host';
import { html } from '../../text/markup';

/** Loads the user interface module as a page with these globals does. */
async function kit(globals: Record<string, unknown> = {}) {
  // The modules read some globals once, while loading, and keep times and costs in variables. Each
  // call therefore needs fresh modules, and the globals must be set before the import.
  vi.resetModules();
  vi.stubGlobal('QZ', undefined);
  // A defined value skips the WebGL check. The loop below comes later, so that a test can replace
  // this default.
  vi.stubGlobal('QZ_LOW_GPU', false);
  for (const [name, value] of Object.entries(globals)) vi.stubGlobal(name, value);
  return (await import('../../ui')).ui;
}

const windows = () => createHost({ kind: 'windows' }).bridge;

beforeEach(() => {
  // The frame limits compare times from `performance.now()`, so the tests move the clock by hand
  // instead of waiting.
  vi.useFakeTimers();
  vi.stubGlobal('matchMedia', () => ({ matches: true }));
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(false);
  vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  // The tests start 10 seconds after the page has loaded, so that nothing at the page's start counts as recent.
  vi.advanceTimersByTime(10_000);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

test('a theme gets the frame rate that it wants when nothing limits it', async () => {
  const ui = await kit();
  expect(ui.animGate(60)).toBe(60);
  expect(ui.animGate(0)).toBe(0);
});

test('a theme stops under a sheet that dims it, and gets fewer frames under one that doesn’t', async () => {
  const ui = await kit();
  const live = ui.sheet({ body: html`live`, live: true });
  expect(ui.animGate(60)).toBe(30);
  const dims = ui.sheet({ body: html`dims` });
  expect(ui.animGate(60)).toBe(0);
  dims.close();
  live.close();
  expect(ui.animGate(60)).toBe(60);
});

test('right after the user opens another page a theme gets few frames, whatever its cost', async () => {
  const ui = await kit();
  // At 1000 ms per frame the budget of 180 ms allows no whole frame, which is raised to the
  // minimum of 3. Just after navigation the cost isn't consulted, so the result is 4 until the 300
  // ms have passed.
  ui.frameCost('rain', 1000);
  ui.navigated();
  expect(ui.animGate(30, 20, 'rain')).toBe(4);
  vi.advanceTimersByTime(301);
  expect(ui.animGate(30, 20, 'rain')).toBe(3);
});

test('a theme gets fewer frames while the page scrolls', async () => {
  const ui = await kit();
  document.dispatchEvent(new Event('scroll'));
  expect(ui.scrolling()).toBe(true);
  // The second argument replaces the default scrolling limit of 12.
  expect([ui.animGate(60), ui.animGate(60, 20)]).toEqual([12, 20]);
  vi.advanceTimersByTime(301);
  expect(ui.animGate(60)).toBe(60);
});

test('a theme whose frames take long gets fewer of them, but at least three per second', async () => {
  const ui = await kit();
  for (const [key, ms] of [
    ['slow', 90],
    ['fair', 12],
  ] as const)
    ui.frameCost(key, ms);
  // 180 / 90 gives 2, which is raised to 3; 180 / 12 gives 15.
  expect([ui.animGate(60, 12, 'slow'), ui.animGate(60, 12, 'fair')]).toEqual([3, 15]);
  ui.frameCost('fair', 112);
  // The cost is a moving average: 12 * 0.85 + 112 * 0.15 = 27.
  expect(ui.frameCostOf('fair')).toBeCloseTo(27);
});

test('a hidden window draws nothing, and restarts the themes when it is shown', async () => {
  const ui = await kit();
  // Imported after `kit`, which resets the modules; an earlier import would give another instance
  // than the one the interface uses.
  const { QZ } = await import('../../qz');
  const wake = vi.fn<() => void>();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // This theme fails to wake, which must not keep the other one from restarting.
  QZ.wx = {
    wake: () => {
      throw new Error('asleep');
    },
  } as unknown as typeof QZ.wx;
  QZ.bull = { wake } as unknown as typeof QZ.bull;
  ui.setHiddenWin(true);
  expect(ui.animGate(60)).toBe(0);
  ui.setHiddenWin(false);
  expect(wake).toHaveBeenCalledOnce();
});

test('behind another window, the Windows program draws ten frames per second unless it is configured otherwise', async () => {
  vi.mocked(document.hasFocus).mockReturnValue(false);
  // The limit for an unfocused window is read when the module loads, so each case loads it again.
  // 0 switches the limit off, and without the Windows bridge the focus doesn't matter.
  expect((await kit({ QZAndroid: windows() })).animGate(60)).toBe(10);
  expect((await kit({ QZAndroid: windows(), QZ_BLUR_FPS: 0 })).animGate(60)).toBe(60);
  expect((await kit({ QZAndroid: undefined })).animGate(60)).toBe(60);
});

test('without a graphics chip the ambient animation stops and the others are slow', async () => {
  const ui = await kit({ QZ_LOW_GPU: true });
  expect([ui.animGate(60, 12, 'ambient'), ui.animGate(60, 12, 'rain')]).toEqual([0, 10]);
  // Takes effect without a reload, because this limit is read at every call.
  vi.stubGlobal('QZ_LOW_GPU_FPS', 5);
  expect(ui.animGate(60, 12, 'rain')).toBe(5);
});
