import * as fc from 'fast-check';
import { afterEach, expect, test, vi } from 'vitest';
import { renameCategory } from '../../diary/document/categories';
import { fingerprint } from '../merge/fingerprint';
import { op } from '../merge/fixture';
import { type Device, inStep, pass } from './fixture';

afterEach(() => void vi.useRealTimers());

/** Every version of an operation has its own quantity. One that somebody edited or deleted must never be the last word. */
class Witness {
  readonly added = new Set(['a', 'b', 'z']);
  readonly deleted = new Set<string>();
  readonly outdated = new Set<string>();
  private versions = 1;

  add(device: Device): void {
    const id = `op${++this.versions}`;
    this.added.add(id);
    device.edit(({ ops, categories }) => ops.push(op(id, { cat: categories[0]?.name })));
  }

  /** Every operation there gets another name written into it. */
  rename(device: Device): void {
    device.edit((open) => renameCategory(open, open.categories[0]?.name ?? '', `Category ${++this.versions}`));
  }

  /** "a" stays, so the diary is never empty. */
  change(device: Device, pick: number, how: 'edit' | 'delete'): void {
    const ops = device.docs[0]?.ops.filter(({ id }) => id !== 'a') ?? [];
    const one = ops.at(-1 - (pick % ops.length));
    if (!one) return;
    this.outdated.add(`${one.id} ${one.qty}`);
    if (how === 'edit') return device.edit(() => (one.qty = ++this.versions));
    this.deleted.add(one.id);
    device.remove(one.id);
  }
}

const STEPS: Record<string, (device: Device, witness: Witness, pick: number) => unknown> = {
  add: (device, witness) => witness.add(device),
  edit: (device, witness, pick) => witness.change(device, pick, 'edit'),
  delete: (device, witness, pick) => witness.change(device, pick, 'delete'),
  rename: (device, witness) => witness.rename(device),
  switch: (device) => device.edit(() => (device.docs = device.docs.toReversed())),
  closeDay: (device, _, pick) =>
    device.edit(({ days }) => days.length === 0 && days.push({ d: '2026-03-02', src: 'auto', fx: pick })),
  poll: (device) => void device.sync.check(),
  hide: (device) => void device.sync.flush(),
  offline: ({ world }) => (world.online = false),
  online: ({ world }) => Object.assign(world, { online: true, losesAnswers: false }),
  loseAnswer: ({ world }) => (world.losesAnswers = true),
  busy: ({ world }) => (world.calm = !world.calm),
  restart: (device) => device.restart(),
};

const step = fc.record({
  name: fc.constantFrom(...Object.keys(STEPS), 'add', 'edit', 'edit', 'poll', 'poll', 'online'),
  device: fc.nat(2),
  pick: fc.nat(2),
  wait: fc.constantFrom(0, 100, 300, 2000, 3000, 6000),
});

test('whatever three devices do, they end equal, nothing is lost or comes back, and the uploads stop', async () => {
  const history = fc.asyncProperty(fc.array(step, { maxLength: 80, size: 'max' }), async (steps) => {
    vi.useFakeTimers().clearAllTimers();
    const [account, ...devices] = await inStep();
    const witness = new Witness();
    for (const { name, device, pick, wait } of steps) {
      STEPS[name]?.(devices[device] as Device, witness, pick);
      await pass(wait);
    }

    for (const { world } of devices) Object.assign(world, { online: true, losesAnswers: false, calm: true });
    const round = async (): Promise<void> => {
      for (const device of devices) await device.check();
      await pass(6000);
    };
    await round();
    await round();
    const { uploads } = account;
    await round();
    expect(account.uploads).toBe(uploads);

    for (const { sync } of devices) {
      expect(sync.status()).toMatchObject({ conflict: null, newer: null, error: null, dirty: false });
      expect(sync.session.local.freshHash()).toBe(fingerprint(account.copy));
    }
    const left = devices[0].docs.flatMap(({ ops }) => ops);
    expect(left.filter(({ id, qty }) => witness.outdated.has(`${id} ${qty}`))).toEqual([]);
    const kept = [...witness.added].filter((id) => !witness.deleted.has(id));
    expect(devices[0].ops.filter((id) => !witness.deleted.has(id))).toEqual(kept.toSorted());
  });
  await fc.assert(history, { numRuns: 150 });
});
