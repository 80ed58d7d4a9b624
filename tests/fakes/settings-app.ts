/**
 * Starts the app's modules for tests of the feature access, the notices and the update, with prepared responses of the
 * server.
 */
import { vi } from 'vitest';
import { captureToasts } from '../../src/foundation/ui/toasts-fixture';
import { type HostOptions, createHost } from './simulated-host';
// This import compiles the modules before the first test, because that takes longer than all tests together.
import '../../src/settings/cond';

export const NOON = Date.UTC(2026, 5, 15, 12);

export function refusal(status: number, more: object = {}): Error {
  return Object.assign(new Error(`HTTP ${status}`), { status, ...more });
}

/**
 * Loads the app's modules again, as after a restart. The records in `localStorage` are kept. With `host`, the modules
 * run in a simulated native host instead of a browser.
 */
export async function startApp(host?: HostOptions) {
  vi.resetModules();
  const now = Date.now();
  vi.clearAllTimers();
  vi.setSystemTime(now);
  const hostCalls: unknown[][] = [];
  const bridge = host && createHost({ ...host, log: (name, args) => hostCalls.push([name, ...args]) }).bridge;
  Object.assign(globalThis, { QZ: undefined, QZAndroid: bridge, QZ_SERVER_BASE: 'https://server.example' });
  document.body.innerHTML = '<div id="toast-root"></div>';
  const { QZ } = await import('../../src/foundation/qz');
  const { net } = await import('../../src/foundation/net');
  const { ui } = await import('../../src/foundation/ui');
  const { server } = await import('../../src/account/server');
  const { cond } = await import('../../src/settings/cond');
  const { notice } = await import('../../src/settings/notice');
  const { update } = await import('../../src/settings/update');
  const { whatsNew } = await import('../../src/settings/whatsNew');

  /**
   * The server's responses by path: a value, an error, or a function that returns one of them. Other paths respond with
   * the status 404.
   */
  const answers: Record<string, unknown> = {};
  const asked: string[] = [];
  vi.spyOn(net, 'requestJson').mockImplementation(async (_method, url = '') => {
    const path = new URL(url).pathname.replace('/v1', '');
    asked.push(path);
    const given = answers[path] ?? refusal(404);
    const answer = typeof given === 'function' ? await given() : given;
    if (answer instanceof Error) throw answer;
    return answer;
  });
  const events: unknown[] = [];
  QZ.on('cond', (event) => events.push(event));
  const toasts = captureToasts();
  const sheet = (): HTMLElement | undefined => ui.$$('.sheet').findLast(({ inert }) => !inert);
  return {
    QZ,
    net,
    ui,
    server,
    cond,
    notice,
    update,
    whatsNew,
    answers,
    events,
    toasts,
    sheet,
    sheetText: () => sheet()?.textContent ?? '',
    times: (path: string) => asked.filter((one) => one === path).length,
    calls: (operation: string) => hostCalls.filter(([name]) => name === operation).map((call) => call.slice(1)),
  };
}

export function useFreshDevice(): void {
  localStorage.clear();
  vi.useFakeTimers({ now: NOON });
}

export const advanceTime = (ms: number): Promise<unknown> => vi.advanceTimersByTimeAsync(ms);
