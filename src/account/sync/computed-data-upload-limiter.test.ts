/*
 * Tests the limiter first alone, then within the sync of two devices that share one test account.
 * Time is simulated, so minutes and hours pass only through `advanceTestTime`. Together the tests
 * require that computed data is held back, while changes by the user and a flush are not.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Diary } from '../../diary/types';
import { HOUR, MINUTE, SECOND } from '../../foundation/time/durations';
import { createLinkedDiary } from '../../linked/fixture';
import { doc, op } from '../merge/fixture';
import { type TestAccount, type TestDevice, waitUntilFinished, createSyncedDevices, advanceTestTime } from './fixture';
import { ComputedDataUploadLimiter } from './computed-data-upload-limiter';

let account: TestAccount;
let here: TestDevice;
let there: TestDevice;

beforeEach(async () => {
  // Noon in local time, so that 2026-03-04, used below as a closed day, is yesterday in any time
  // zone.
  vi.useFakeTimers({ now: new Date('2026-03-05T12:00') });
  [account, here, there] = await createSyncedDevices();
});
afterEach(() => void vi.useRealTimers());

/** Returns how many uploads are allowed within an hour if one is attempted every two seconds. */
function sentInAnHour(begin: number, own: ComputedDataUploadLimiter): number {
  let sent = 0;
  // A refused attempt isn't counted, so it doesn't prolong the delay.
  for (let now = begin; now < begin + HOUR; now += 2 * SECOND) if (own.countOrDelay(now) === 0) sent++;
  return sent;
}

test('of uploads attempted every two seconds, only sixty an hour are allowed', () => {
  const own = new ComputedDataUploadLimiter();
  // Ten uploads pass from second 0 to 18, then none until second 600, when the oldest of the ten
  // leaves the window. Six such rounds fit into an hour.
  expect(sentInAnHour(5 * HOUR, own)).toBe(60);
  // Neither a clock that was set back nor an upload every minute causes a delay.
  expect(own.countOrDelay(HOUR)).toBe(0);
  const calm = new ComputedDataUploadLimiter();
  // The eleventh upload comes at minute 10, exactly ten minutes after the first, and is just
  // allowed.
  for (let now = 0; now < HOUR; now += MINUTE) expect(calm.countOrDelay(now)).toBe(0);
});

const openOf = ({ docs }: TestDevice): Diary => docs[0] as Diary;
/**
 * Undefined until the device has the linked portfolio, which one device adds at the start of the
 * test and the other receives through the sync.
 */
const walletOf = ({ docs }: TestDevice): Diary | undefined => docs.find(({ pfId }) => pfId === 'wallet');

/**
 * Actions of a user. `act` performs the action for the `n`th time on one device, and `times` returns how many of these
 * actions a device knows of.
 */
const DEEDS: Record<string, [act: (device: TestDevice, n: number) => unknown, times: (device: TestDevice) => unknown]> =
  {
    'sets alerts': [
      (device, n) => openOf(device).alerts.push({ id: `rule${n}` }),
      (device) => openOf(device).alerts.length,
    ],
    'draws on charts': [
      (device, n) => (openOf(device).settings.chartDraw = { BTC: Array.from({ length: n }, (_, id) => ({ id })) }),
      (device) => (openOf(device).settings.chartDraw as Record<string, object[]>)['BTC']?.length,
    ],
    'trades in the demo account': [
      (device, n) => (openOf(device).settings.paper = { byHand: n }),
      (device) => (openOf(device).settings.paper as { byHand?: number } | null)?.byHand,
    ],
    'changes a setting': [
      (device, n) => (openOf(device).settings.quotes = [{ n }]),
      (device) => (openOf(device).settings.quotes as { n: number }[] | null)?.[0]?.n,
    ],
    'edits a linked portfolio': [
      (device, n) => walletOf(device)?.ops.push(op(`note${n}`, { type: 'note' })),
      (device) => walletOf(device)?.ops.length,
    ],
  };

test.each(Object.entries(DEEDS))(
  'when a user %s for some minutes, the other device soon has each change, also the last one before a sign-out',
  async (_, [act, times]) => {
    here.edit(() => here.docs.push({ ...doc('wallet'), api: createLinkedDiary('okx').api }));
    await advanceTestTime(MINUTE);
    // Fourteen changes in about three and a half minutes are more than the ten uploads that the
    // limiter allows in ten minutes, so the test fails if the user's changes are limited.
    for (let n = 1; n <= 14; n++) {
      here.edit(() => act(here, n));
      if (n < 14) await advanceTestTime(15 * SECOND);
      else await waitUntilFinished(here.sync.flush());
      await there.check();
      expect(times(there)).toBe(n);
    }
  },
);

/**
 * Makes two devices replace each other’s closed day every second, as two app versions with different rules would. Only
 * the device `here` limits its uploads.
 */
function correctEachOther(): void {
  // Lets this device upload without limit, so that any limit observed comes from `here`.
  there.sync.session.uploadLimit.countOrDelay = () => 0;
  setInterval(() => {
    // The index serves as the device's own result: `here` insists on 0 and `there` on 1, so each
    // finds the other's value wrong and replaces it.
    for (const [usd, device] of [here, there].entries()) {
      if (openOf(device).days[0]?.usd !== usd)
        device.edit(({ days }) => (days[0] = { d: '2026-03-04', src: 'auto', usd }));
      device.sync.handleAnnouncedRevision(account.latest?.rev ?? 0);
    }
  }, SECOND);
}

test('two app versions that correct each other’s closed days upload a limited number of times, without delaying the user’s changes', async () => {
  correctEachOther();
  // Lets the first burst of uploads pass before counting begins.
  await advanceTestTime(20 * MINUTE);
  const before = account.uploads;
  await advanceTestTime(HOUR);
  // `here` may upload sixty times an hour, and `there` has something to correct only after `here`
  // has changed the day, which makes at most sixty more.
  expect(account.uploads - before).toBeLessThanOrEqual(120);
  // The devices go on correcting each other meanwhile, so the user's changes must get through
  // although the limit is used up.
  for (let n = 1; n <= 14; n++) {
    here.edit(({ alerts }) => alerts.push({ id: `rule${n}` }));
    await advanceTestTime(10 * SECOND);
    expect(openOf(there).alerts).toHaveLength(n);
  }
});

test('a closed day whose upload was delayed is uploaded when the user leaves the app', async () => {
  // Uses up the allowance. The simulated clock stands still during the loop, so it ends after at
  // most ten counted uploads.
  while (here.sync.session.uploadLimit.countOrDelay(Date.now()) === 0);
  here.edit(({ days }) => days.push({ d: '2026-03-04', src: 'auto' }));
  await advanceTestTime(MINUTE);
  // One minute is well within the ten-minute window: the day is still missing from the account,
  // and the device knows that it has something to upload.
  expect([account.copy.db.days.length, here.sync.getStatus().dirty]).toEqual([0, true]);
  // The flush doesn't wait for the window to pass.
  await waitUntilFinished(here.sync.flush());
  expect([account.copy.db.days.length, here.sync.getStatus().dirty]).toEqual([1, false]);
});
