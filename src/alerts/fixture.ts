/** Starts the app with its alerts for tests, with a simulated market and a fake clock. */
import { afterEach, beforeEach, vi } from 'vitest';
import { startTestApp } from '../app/test-app-fixture';
import type { StoredAlertRule } from '../diary/document/alert-records';
import { createClosedDay, createDiary, createOperation } from '../diary/fixture';
import type { Diary } from '../diary/types';
// The alerts module is imported here, so that it is loaded before the first test begins.
import './alerts';

export const NOON = new Date('2024-03-06T12:00').getTime();

export function installFakeClock(): void {
  beforeEach(() => {
    vi.useFakeTimers({ now: NOON });
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });
}

export function createTestRule(
  id: string,
  fields: Pick<StoredAlertRule, 'type'> & Partial<StoredAlertRule>,
): StoredAlertRule {
  return { id, enabled: true, repeat: 'each', ...fields };
}

/**
 * Creates a diary with one bitcoin and ten ether, worth 70 000 dollars. Yesterday's closing prices equal the current
 * prices.
 */
export function createDiaryWithHoldings(alerts: StoredAlertRule[] = [], fields: Partial<Diary> = {}): Diary {
  const ops = [
    createOperation('2024-03-05', 'deposit', { asset: 'BTC', qty: 1, price: 50_000 }),
    createOperation('2024-03-05', 'deposit', { asset: 'ETH', qty: 10, price: 2000 }),
  ];
  return createDiary({ ops, days: [createClosedDay('2024-03-05', { BTC: 50_000, ETH: 2000 })], alerts, ...fields });
}

/** Creates a fake native host, which keeps its files in `store` and reports each call to `log`. */
type HostFactory = (own: { store: Map<string, string>; log(name: string, args: readonly unknown[]): void }) => {
  bridge: object;
};

export async function startAlerts(doc: Diary, host?: HostFactory) {
  const files = new Map<string, string>();
  const calls: unknown[][] = [];
  const log = (name: string, args: readonly unknown[]): void => void calls.push([name, ...args]);
  if (host) vi.stubGlobal('QZAndroid', host({ store: files, log }).bridge);
  const started = await startTestApp(doc);
  const { store } = await import('../foundation/store');
  const { candles } = await import('../market/candles');
  const { alerts } = await import('./alerts');
  vi.spyOn(store, 'written').mockResolvedValue(true);
  if (!host) vi.spyOn(store, 'loadBig').mockResolvedValue(null);
  if (!host) vi.spyOn(store, 'saveBig').mockResolvedValue(true);
  let seenCount = 0;

  /**
   * Moves the clock forward by `ms` and updates the prices once. Returns the titles of the alerts that have fired since
   * the last call, with ordinary instead of non-breaking spaces.
   */
  async function tick(prices: Record<string, number> = {}, ms = 5000): Promise<string[]> {
    Object.assign(started.market.prices, prices);
    vi.setSystemTime(Date.now() + ms);
    await started.app.tick(true);
    await Promise.resolve();
    const fresh = alerts.log().slice(0, alerts.log().length - seenCount);
    seenCount = alerts.log().length;
    return fresh.map(({ title }) => title.replace(/\s/g, ' ')).toReversed();
  }

  /** Returns the arguments of every call of a function of the native host. */
  const getHostCalls = (name: string): unknown[][] =>
    calls.filter(([one]) => one === name).map((call) => call.slice(1));
  return { ...started, store, candles, alerts, tick, files, asked: getHostCalls };
}
