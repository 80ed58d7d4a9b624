/**
 * These tests simulate three devices on which the app also acts by itself: it fills orders, fires alerts, closes days
 * and reads a wallet.
 */
import * as fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findFiredAlerts } from '../../alerts/check/check-rules';
import type { RuleCheckContext } from '../../alerts/check/types';
import { markRuleFiredWithoutSaving } from '../../alerts/firing/fire';
import { addToAlertHistory } from '../../alerts/firing/alert-history';
import type { AlertLogEntry, StoredAlertRule } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import type { Diary } from '../../diary/types';
import { sum } from '../../foundation/lists';
import { QZ } from '../../foundation/qz';
import { addDays, formatIsoDay } from '../../foundation/time/days';
import { createLinkedDiary, createSnapshot } from '../../linked/fixture';
import { applyAccountSnapshot } from '../../linked/history/apply-snapshot';
import { PaperAccount } from '../../trading/account/account';
import { mergePaperRecords } from '../../trading/account/merge-records';
import { createPaperRecord } from '../../trading/account/record';
import { repairPaperRecord } from '../../trading/account/repair';
import { hashBackup } from '../merge/fingerprint';
import { doc } from '../merge/fixture';
import { type TestAccount, type TestDevice, createSyncedDevices, advanceTestTime } from './fixture';

const KEY = 'aggregate:BTCUSDT';
const DEPOSIT = 1e6;

const openOf = (device: TestDevice): Diary => device.docs[0] as Diary;
const demo = (device: TestDevice): PaperAccount => new PaperAccount(repairPaperRecord(openOf(device).settings.paper));
const rulesOf = (device: TestDevice): StoredAlertRule[] => openOf(device).alerts as StoredAlertRule[];
const walletOf = (device: TestDevice): Diary | undefined => device.docs.find(({ pfId }) => pfId === 'wallet');

beforeEach(() => {
  Object.assign(QZ, { paper: { joined: mergePaperRecords } });
});
afterEach(() => {
  delete QZ.paper;
  vi.restoreAllMocks();
  vi.useRealTimers();
});

class World {
  price = 100;
  readonly asleep = new Set<TestDevice>();
  /** Ids of the user’s demo trades. A synchronisation must not lose any of them. */
  readonly trades = new Set<string>();
  readonly cancelled = new Set<string>();
  readonly deleted = new Set<string>();
  /** The former prices of each alert that the user has changed, by the alert’s id. */
  readonly replaced = new Map<string, number[]>();
  private edits = 0;
  paidIn = DEPOSIT;
  hasWallet = true;

  moveAlert(rule: StoredAlertRule | undefined): void {
    if (!rule) return;
    this.replaced.set(rule.id, [...(this.replaced.get(rule.id) ?? []), rule.value ?? 0]);
    Object.assign(rule, { value: 105 + ++this.edits / 100, enabled: true, firedDay: null });
  }

  private fire(rules: StoredAlertRule[]): void {
    const now = Date.now();
    const facts = {
      now,
      getPrice: () => this.price,
      isStockSplitSuspected: () => false,
    } as unknown as RuleCheckContext;
    for (const { rule, title, body } of findFiredAlerts(rules, { sides: new Map() }, facts).firings) {
      addToAlertHistory(rule, { alert: rule.id, t: now, title, body, type: rule.type });
      markRuleFiredWithoutSaving(rule, now);
    }
  }

  /**
   * Runs a device’s price loop once. `place` is the device’s index, which slightly changes the price that it receives.
   */
  turn(device: TestDevice, place: number): void {
    if (this.asleep.has(device) || !device.sync.initialSync.isOpen()) return;
    vi.spyOn(engine, 'get').mockReturnValue(openOf(device));
    device.edit((open) => {
      demo(device).tick(KEY, this.price + place / 100);
      this.fire(rulesOf(device));
      const yesterday = addDays(formatIsoDay(new Date()), -1);
      if (!open.days.some(({ d }) => d === yesterday)) open.days.push({ d: yesterday, src: 'auto', fx: 90 + place });
      const wallet = walletOf(device);
      if (wallet?.api) applyAccountSnapshot(wallet, wallet.api, createSnapshot(Date.now(), { BTC: this.price / 100 }));
    });
  }
}

type Step = (world: World, device: TestDevice, pick: number) => unknown;

const STEPS: Record<string, Step> = {
  trade: (world, device) =>
    device.edit(() => {
      const { fill } = demo(device).place({ key: KEY, side: 'buy', qty: 1, mkt: world.price });
      if (fill) world.trades.add(fill.id);
    }),
  order: ({ price }, device, pick) =>
    device.edit(() =>
      demo(device).place({ key: KEY, side: 'buy', qty: 2, type: 'limit', price: 70 + 10 * pick, mkt: price }),
    ),
  cancel: (world, device, pick) =>
    device.edit(() => {
      const order = demo(device).openOrders()[pick];
      if (order && demo(device).cancel(order.id)) world.cancelled.add(order.id);
    }),
  close: ({ price }, device) => device.edit(() => demo(device).close(KEY, price)),
  protect: ({ price }, device, pick) =>
    device.edit(() => demo(device).bracket(KEY, { sl: price - 15, tp: price + 5 * pick }, price)),
  topUp: (world, device) =>
    device.edit(() => {
      if (demo(device).deposit(500).ok) world.paidIn += 500;
    }),
  moveAlert: (world, device, pick) =>
    device.edit(() => world.moveAlert(rulesOf(device).find(({ id }) => id === `moved${pick}`))),
  deleteAlert: (world, device, pick) =>
    device.edit((open) => {
      world.deleted.add(`gone${pick}`);
      open.alerts = rulesOf(device).filter(({ id }) => id !== `gone${pick}`);
    }),
  deleteWallet: (world, device) =>
    device.edit(() => {
      world.hasWallet = false;
      device.docs = device.docs.filter((one) => one !== walletOf(device));
    }),
  price: (world, _, pick) => (world.price = [75, 95, 106, 125][pick] ?? 100),
  sleep: ({ asleep }, device) => asleep.add(device) && (device.world.online = false),
  wake(world, device) {
    if (!world.asleep.delete(device)) return;
    device.world.online = true;
    device.sync.initialSync.restart();
  },
  offline: ({ asleep }, device) => asleep.has(device) || (device.world.online = false),
  online: ({ asleep }, device) =>
    asleep.has(device) || Object.assign(device.world, { online: true, losesAnswers: false }),
  lock: (_, { world }) => (world.locked = !world.locked),
  busy: (_, { world }) => (world.calm = !world.calm),
  restart: ({ asleep }, device) => asleep.has(device) || device.restart(),
  loseAnswer: ({ asleep }, device) => asleep.has(device) || (device.world.losesAnswers = true),
  slow: (_, { world }, pick) => (world.slow = pick * 2000),
  kill: (_, device, pick) =>
    (device.during[(['pull', 'seal', 'placing', 'placed'] as const)[pick] ?? 'pull'] = () => device.restart()),
  signedOut: (_, device) => (device.token = ''),
  signIn: (_, device) => device.token || void device.signIn(),
  poll: ({ asleep }, device) => asleep.has(device) || void device.sync.check(),
};

/** Creates an alert that fires once, when the price rises above 105. The price starts at 100. */
const rule = (id: string): StoredAlertRule => ({
  id,
  type: 'price',
  cond: 'above',
  ticker: 'BTC',
  value: 105,
  repeat: 'once',
  enabled: true,
});

async function begin(): Promise<[TestAccount, TestDevice[]]> {
  vi.useFakeTimers({ now: new Date('2026-03-05T12:00') }).clearAllTimers();
  const [account, ...devices] = await createSyncedDevices();
  const [first] = devices;
  first.edit((open) => {
    open.settings.paper = createPaperRecord(DEPOSIT);
    open.alerts = [0, 1, 2, 3].flatMap((n) => [rule(`moved${n}`), rule(`gone${n}`)]);
    const link = createLinkedDiary('wallet', { chain: 'btc', addr: 'x', since: 1, hist: 2 });
    first.docs.push({ ...doc('wallet'), settings: link.settings, api: link.api });
  });
  for (const device of devices) await device.check();
  return [account, devices];
}

const history = fc.array(
  fc.record({
    name: fc.constantFrom(
      ...Object.keys(STEPS),
      'trade',
      'cancel',
      'order',
      'price',
      'price',
      'poll',
      'wake',
      'online',
    ),
    device: fc.nat(2),
    pick: fc.nat(3),
    wait: fc.constantFrom(0, 300, 3000, 6000, 90_000),
  }),
  { maxLength: 40, size: 'max' },
);

function expectAllThere({ trades, cancelled, deleted, replaced, paidIn, hasWallet }: World, device: TestDevice): void {
  const { d } = demo(device);
  const fills = new Set(d.fills.map(({ id }) => id));
  expect([...trades].filter((id) => !fills.has(id))).toEqual([]);
  expect([...cancelled].filter((id) => fills.has(id))).toEqual([]);
  expect([d.start, d.cash]).toEqual([paidIn, expect.closeTo(paidIn + sum(d.fills, ({ pnl, fee }) => pnl - fee), 4)]);

  const rules = rulesOf(device);
  expect(rules.filter(({ id }) => deleted.has(id))).toEqual([]);
  expect(rules.filter(({ id, value = 0 }) => replaced.get(id)?.includes(value))).toEqual([]);
  const log = openOf(device).alertLog as AlertLogEntry[];
  for (const { id } of rules) {
    const firings = log.filter(({ alert }) => alert === id).length;
    expect(firings).toBeLessThanOrEqual(1 + (replaced.get(id)?.length ?? 0));
  }
  expect(walletOf(device) !== undefined).toBe(hasWallet);
}

test('automatic changes on three devices undo none of the user’s changes, and cause no conflict', async () => {
  const whole = fc.asyncProperty(history, async (steps) => {
    const [account, devices] = await begin();
    const world = new World();
    for (const { name, device, pick, wait } of steps) {
      STEPS[name]?.(world, devices[device] as TestDevice, pick);
      devices.forEach((one, place) => world.turn(one, place));
      await advanceTestTime(wait);
    }

    for (const device of devices) {
      world.asleep.delete(device);
      device.during = {};
      if (!device.token) void device.signIn();
      Object.assign(device.world, { online: true, calm: true, locked: false, losesAnswers: false, slow: 0 });
    }
    for (let round = 0; round < 4; round++) {
      for (const device of devices) await device.check();
      await advanceTestTime(6000);
    }

    for (const device of devices) {
      expect([device.asked, device.sync.session.local.computeHash()]).toEqual([0, hashBackup(account.copy)]);
      expectAllThere(world, device);
    }
  });
  await fc.assert(whole, { numRuns: 80 });
});

test('demo accounts that were created on several devices before a synchronisation are merged with all their trades', async () => {
  vi.useFakeTimers({ now: new Date('2026-03-05T12:00') });
  const [, ...devices] = await createSyncedDevices();
  const trades = devices.map((device) => {
    let id: string | undefined;
    device.edit((open) => {
      open.settings.paper = createPaperRecord(0);
      demo(device).fund(1000);
      id = demo(device).place({ key: KEY, side: 'buy', qty: 1, mkt: 100 }).fill?.id;
    });
    return id;
  });
  for (let round = 0; round < 2; round++) for (const device of devices) await device.check();
  for (const device of devices)
    expect(
      demo(device)
        .d.fills.map(({ id }) => id)
        .toSorted(),
    ).toEqual(trades.toSorted());
});
