/*
 * Plays random histories of edits, failures and restarts on three devices that share one account,
 * and checks that they end up alike with nothing lost. fast-check generates the steps, and
 * `played` looks each one up in `STEPS` and applies it under fake timers. Meanwhile the `Witness`
 * records, when an entry is changed, what has to exist in the end. Then the faults are lifted, the
 * devices synchronise in rounds, and the result is compared with the account's copy and the
 * witness.
 */
import * as fc from 'fast-check';
import { afterEach, expect, test, vi } from 'vitest';
import { renameCategory } from '../../diary/document/categories';
import { copyAppWideData } from '../../diary/registry/data-ownership';
import type { Diary } from '../../diary/types';
import { applyHoldingsChangeToDiary } from '../../forms/holdings/holdings-change';
import { prepareCategoryDeletion } from '../../forms/holdings/category-deletion';
import { hashBackup } from '../merge/fingerprint';
import { op, findUnlistedCategories } from '../merge/fixture';
import { type TestAccount, type TestDevice, createSyncedDevices, advanceTestTime } from './fixture';

afterEach(() => void vi.useRealTimers());

const CATEGORIES = ['Fund', 'X', 'Y'].map((name) => ({ name, plan: 0, color: '', fund: name === 'Fund' }));
const ASSETS = [{ id: 'USDT', cat: 'X', kind: 'market' }] as Diary['assets'];

/** Returns the symbols in the user’s list of quotes, which all portfolios share. */
const quotesOf = ({ docs: [open] }: TestDevice): string[] =>
  ((open?.settings.quotes ?? []) as { sym: string }[]).map(({ sym }) => sym);

/**
 * Changes operations, categories and quotes, and records what must exist in the end. Each version of an operation has
 * its own quantity, so that an outdated version is recognised.
 */
class Witness {
  /**
   * Starts with the operations that every run must begin with, because the final check expects
   * exactly these if no step adds or deletes any.
   */
  readonly added = new Set(['a', 'b', 'z']);
  readonly deleted = new Set<string>();
  /**
   * Holds an id and a quantity, such as "op2 5", for each version that was edited or deleted.
   */
  readonly outdated = new Set<string>();
  readonly quotes = new Set<string>();
  readonly formerQuotes = new Set<string>();
  /**
   * One counter serves ids, quotes, category names and quantities, so no value is given out twice,
   * whichever device makes the change.
   */
  private versions = 1;

  add(device: TestDevice, pick: number): void {
    const id = `op${++this.versions}`;
    this.added.add(id);
    device.edit(({ ops, categories }) =>
      ops.push(op(id, { cat: categories[pick % categories.length]?.name, price: 1, t: Date.now() })),
    );
  }

  addQuote(device: TestDevice): void {
    const sym = `quote${++this.versions}`;
    this.quotes.add(sym);
    device.edit(({ settings }) => (settings.quotes = [...(settings.quotes ?? []), { src: 'tv', sym }]));
  }

  removeQuote(device: TestDevice, pick: number): void {
    // `pick` isn't wrapped here, so a number beyond the end of the list removes nothing.
    const sym = quotesOf(device)[pick];
    if (!sym) return;
    this.quotes.delete(sym);
    this.formerQuotes.add(sym);
    const left = quotesOf(device).filter((one) => one !== sym);
    device.edit(({ settings }) => (settings.quotes = left.map((one) => ({ src: 'tv', sym: one }))));
  }

  /** Renames a category, which also changes the category’s operations. */
  rename(device: TestDevice, pick: number): void {
    device.edit((open) => {
      const { name = '' } = open.categories[pick % open.categories.length] ?? {};
      renameCategory(open, name, `Category ${++this.versions}`);
    });
  }

  /** Edits or deletes an operation, but never "a", so that the diary is never empty. */
  change(device: TestDevice, pick: number, how: 'edit' | 'delete'): void {
    const ops = device.docs[0]?.ops.filter(({ id }) => id !== 'a' && this.added.has(id)) ?? [];
    // Counts from the end: with two operations, a `pick` of 3 gives 3 % 2 = 1 and thus `at(-2)`,
    // the first one. An empty list gives `undefined`.
    const one = ops.at(-1 - (pick % ops.length));
    if (!one) return;
    // Must run before the edit, while `qty` is still the old one. If two devices edit the same
    // version, only that version is outdated, so either edit may win.
    this.outdated.add(`${one.id} ${one.qty}`);
    if (how === 'edit') return device.edit(() => (one.qty = ++this.versions));
    this.deleted.add(one.id);
    device.remove(one.id);
  }
}

function closeCategory(device: TestDevice, pick: number): void {
  device.edit((open) => {
    // An odd `pick` closes the first category in favour of the second, an even one the last in
    // favour of the one before it. A sole category has no heir and stays.
    const [gone, heir] = pick % 2 ? open.categories : open.categories.toReversed();
    const standing = { doc: open, now: Date.now(), price: () => 1 };
    if (gone && heir)
      applyHoldingsChangeToDiary(open, prepareCategoryDeletion(standing, gone.name, heir.name, pick ? 'move' : 'drop'));
  });
}

const MOMENTS = ['pull', 'seal', 'placing', 'placed'] as const;

const STEPS: Record<string, (device: TestDevice, witness: Witness, pick: number, account: TestAccount) => unknown> = {
  add: (device, witness, pick) => witness.add(device, pick),
  edit: (device, witness, pick) => witness.change(device, pick, 'edit'),
  delete: (device, witness, pick) => witness.change(device, pick, 'delete'),
  rename: (device, witness, pick) => witness.rename(device, pick),
  closeCategory: (device, _, pick) => closeCategory(device, pick),
  addQuote: (device, witness) => witness.addQuote(device),
  removeQuote: (device, witness, pick) => witness.removeQuote(device, pick),
  // Puts the last diary first, which makes it the open one for the other steps. The data that all
  // portfolios share must be copied along, or the quotes would seem to be lost.
  switch: (device) =>
    device.edit((closing) => {
      device.docs = device.docs.toReversed();
      copyAppWideData(closing, device.docs[0] ?? closing);
    }),
  closeDay: (device, _, pick) =>
    device.edit(({ days }) => days.length === 0 && days.push({ d: '2026-03-02', src: 'auto', fx: pick })),
  // The pass isn't awaited, so later steps can happen while it is still running.
  poll: (device) => void device.sync.check(),
  hide: (device) => void device.sync.flush(),
  offline: ({ world }) => (world.online = false),
  online: ({ world }) => Object.assign(world, { online: true, losesAnswers: false }),
  loseAnswer: ({ world }) => (world.losesAnswers = true),
  slow: ({ world }, _, pick) => (world.slow = pick * 2000),
  busy: ({ world }) => (world.calm = !world.calm),
  restart: (device) => device.restart(),
  // Only arms a restart, which happens when a sync reaches the chosen moment. `played` clears the
  // hooks that are left over.
  kill: (device, _, pick) => (device.during[MOMENTS[pick] ?? 'pull'] = () => device.restart()),
  signedOut: (device) => (device.token = ''),
  signIn: (device) => device.token || void device.signIn(),
  putBack: (_, __, pick, account) => account.putBack(1 + pick),
};

/**
 * Without `putBack`, the test can also demand that no outdated version comes back.
 */
const USUAL = Object.keys(STEPS).filter((name) => name !== 'putBack');

function histories(names: string[]) {
  // Repeated names are drawn more often: with the 20 names of `USUAL`, "edit" is 3 of 27 choices
  // and "delete" only 1. A wait of 0 lets the next step interrupt a running sync.
  const step = fc.record({
    name: fc.constantFrom(...names, 'add', 'edit', 'edit', 'poll', 'poll', 'online', 'signIn'),
    device: fc.nat(2),
    pick: fc.nat(3),
    wait: fc.constantFrom(0, 100, 300, 2000, 3000, 6000),
  });
  // Without `size`, fast-check would by default generate lists much shorter than `maxLength`
  // allows.
  return fc.array(step, { maxLength: 80, size: 'max' });
}

type History = ReturnType<typeof histories> extends fc.Arbitrary<infer Steps> ? Steps : never;

type Step = History[number];
const step = (name: string, device: number, wait: Step['wait'] = 0, pick = 0): Step => ({ name, device, pick, wait });

/**
 * Steps that make a device upload the same data twice. Its app is closed during the first upload, which the server has
 * accepted and from which other devices have continued.
 */
const SENT_TWICE = [
  step('add', 0, 6000),
  step('edit', 1),
  step('slow', 2, 0, 3),
  step('add', 2),
  step('loseAnswer', 2),
  step('restart', 2),
  step('offline', 1, 6000),
  step('restart', 2, 100),
  step('add', 0, 6000),
  step('add', 0, 300),
];

/** Runs the steps, synchronises all devices, and checks that nothing is left to upload. */
async function played(steps: History) {
  // One test calls this function many times, so timers left by the previous history must be
  // dropped before new devices are created.
  vi.useFakeTimers().clearAllTimers();
  const [account, ...devices] = await createSyncedDevices({ categories: CATEGORIES, assets: ASSETS });
  const witness = new Witness();
  for (const { name, device, pick, wait } of steps) {
    // The result of the step isn't awaited; only the fake clock moves on, by the step's own wait.
    STEPS[name]?.(devices[device] as TestDevice, witness, pick, account);
    await advanceTestTime(wait);
  }

  for (const device of devices) {
    Object.assign(device.world, { online: true, losesAnswers: false, calm: true, slow: 0 });
    device.during = {};
    if (!device.token) void device.signIn();
  }
  // The devices check in turn, so the first may get the changes of the last only in the next
  // round. That is why several rounds precede the count of uploads.
  const round = async (): Promise<void> => {
    for (const device of devices) await device.check();
    await advanceTestTime(6000);
  };
  await round();
  await round();
  await round();
  const { uploads } = account;
  await round();
  // Fails if devices keep answering each other's uploads with new ones although no entry changes.
  expect(account.uploads).toBe(uploads);
  return { account, devices, witness };
}

/**
 * Checks that all devices have the same diary without a conflict, and that each operation that wasn’t deleted exists
 * once, in a category.
 */
function expectNothingLost({ account, devices, witness }: Awaited<ReturnType<typeof played>>): void {
  for (const { sync, asked } of devices) {
    expect(asked).toBe(0);
    expect(sync.getStatus()).toMatchObject({ conflict: null, newer: null, error: null, dirty: false });
    // Every device is compared with the same copy, so the checks below need to look at the first
    // device only.
    expect(sync.session.local.computeHash()).toBe(hashBackup(account.copy));
  }
  const kept = [...witness.added].filter((id) => !witness.deleted.has(id));
  // Leaves out deleted operations, because an edit on another device may outlive the deletion.
  // Duplicates stay in the list and make the comparison fail.
  const left = devices[0].ops.filter((id) => witness.added.has(id) && !witness.deleted.has(id));
  expect(left).toEqual(kept.toSorted());
  const quotes = quotesOf(devices[0]).filter((sym) => !witness.formerQuotes.has(sym));
  expect(quotes.toSorted()).toEqual([...witness.quotes].toSorted());
  expect(devices[0].docs.flatMap((diary) => findUnlistedCategories(diary))).toEqual([]);
}

test.each([
  ['after any changes', USUAL],
  ['after any changes and a server restored from a backup', Object.keys(STEPS)],
])('%s, three devices end up with the same diary, without losses or conflicts', async (_, names) => {
  const history = fc.asyncProperty(histories(names), async (steps) => {
    const end = await played(steps);
    expectNothingLost(end);
    // A server that was restored from a backup can’t tell which of two edits was the later one.
    if (steps.some(({ name }) => name === 'putBack')) return;
    const left = end.devices[0].docs.flatMap(({ ops }) => ops);
    expect(left.filter(({ id, qty }) => end.witness.outdated.has(`${id} ${qty}`))).toEqual([]);
    expect(quotesOf(end.devices[0]).filter((sym) => end.witness.formerQuotes.has(sym))).toEqual([]);
  });
  // The example runs before the random histories. The inner brackets hold the arguments of the
  // property, here a single list of steps.
  await fc.assert(history, { numRuns: 100, examples: [[SENT_TWICE]] });
});
