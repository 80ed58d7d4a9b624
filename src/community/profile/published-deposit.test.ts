// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { replaceStoredAccount } from '../../account/client/account-record';
import { server } from '../../account/server';
import { state } from '../../app/state';
import type { LiveView } from '../../diary/types';
import { net } from '../../foundation/net';
import { store } from '../../foundation/store';
import { storePublishedPortfolioValue, updatePublishedPortfolioValue } from './published-deposit';

const MINUTE = 60_000;
/**
 * The tests count the calls of this spy to tell whether an update was sent.
 */
const asked = vi.spyOn(net, 'requestJson');
const leads = vi.spyOn(store, 'leads');

/**
 * The stored deposit isn't touched here, so after a second `signIn` it still carries the `uid` of
 * the previous user.
 */
const signIn = (id: string): void => replaceStoredAccount({ token: id, user: { id, kind: 'account' }, sync: {} });
/**
 * A profile as the server returns it. `at` is counted back from the fake clock, so the age is
 * exact.
 */
const holding = (usd: number, minutesAgo = 0) => ({
  depositShow: true,
  deposit: { usd, at: new Date(Date.now() - minutesAgo * MINUTE).toISOString() },
});

/**
 * Waits for `afterMs`, then lets the app publish the portfolio’s value of `usd` dollars in the profile. Returns whether
 * the app sent a request.
 */
async function sends(usd: number | null, afterMs = 0): Promise<boolean> {
  // The wait comes before the calls are counted, so a request during the wait wouldn't count as
  // the result of this update.
  await vi.advanceTimersByTimeAsync(afterMs);
  const before = asked.mock.calls.length;
  state.live = usd === null ? null : ({ usd } as LiveView);
  updatePublishedPortfolioValue();
  // Advancing by zero lets the pending promises settle. Otherwise `isSending` would still be set
  // and the next call would send nothing.
  await vi.advanceTimersByTimeAsync(0);
  return asked.mock.calls.length > before;
}

/** Delays the next response until the test calls the returned function with it. */
function late(): (answer: object) => Promise<unknown> {
  let give!: (answer: object) => void;
  // Only the next request gets this promise; later ones use the default answer again. The promise
  // calls its executor at once, so `give` is set before `late` returns.
  asked.mockReturnValueOnce(new Promise((done) => (give = done)));
  return (answer) => (give(answer), vi.advanceTimersByTimeAsync(0));
}

// The order matters: `holding` needs the fake clock, and the stored deposit takes its `uid` from
// the user who is signed in. By default the server accepts the value it is sent and dates it now.
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('QZ_SERVER_BASE', 'https://main.example');
  asked.mockReset().mockImplementation(async (...[, , , body]) => holding(JSON.parse(String(body)).deposit));
  leads.mockReturnValue(true);
  signIn('ida');
  storePublishedPortfolioValue(holding(500, 10));
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

// The tolerance is 2 % of the published value, but at least one dollar. For 500 it is 10, so 509
// is close enough and 511 isn't. For 20, 2 % would be 0.40, so one dollar applies: 21 passes and
// 22 is sent. After 30 minutes even an equal value is sent again, but an unknown one isn't.
test.each([
  [500, 10, 509, false],
  [500, 10, 511, true],
  [20, 10, 21, false],
  [20, 10, 22, true],
  [500, 31, 500, true],
  [500, 31, null, false],
])(
  'with %d dollars published %d minutes ago and a value of %s now, an update is sent: %s',
  async (shown, minutes, now, sent) => {
    storePublishedPortfolioValue(holding(shown, minutes));
    expect(await sends(now)).toBe(sent);
  },
);

// Going from 500 to 900 would normally cause a request, so each case shows that its one condition
// is enough to prevent it.
test.each([
  ['it is turned off', () => storePublishedPortfolioValue({ depositShow: false })],
  ['it was another account that turned it on', () => signIn('max')],
  ['another tab leads', () => leads.mockReturnValue(false)],
])('no deposit is sent when %s', async (_, prepare) => {
  prepare();
  expect(await sends(900)).toBe(false);
});

// The response clears `tried`, so 1000 needn't wait for two minutes. The second call sends nothing
// because 900 is already published.
test('after a successful response, the next change of the value is sent at once', async () => {
  expect([await sends(900), await sends(900), await sends(1000)]).toEqual([true, false, true]);
});

// In all three cases `tried` stays stored: a failure leaves the record written before the request,
// a missing value counts as 0 dollars, and a value dated an hour ago is already too old.
test.each([
  ['fails', () => Promise.reject(new Error('down'))],
  ['keeps no value', async () => ({ depositShow: true })],
  ['has a clock that is an hour behind', async () => holding(900, 60)],
])('a server that %s gets at most one request in two minutes', async (_, answer) => {
  asked.mockImplementation(answer);
  // The third call comes exactly two minutes after the first, which is enough for a new attempt.
  expect([await sends(900), await sends(900, 2 * MINUTE - 1), await sends(900, 1)]).toEqual([true, false, true]);
});

test('a late response doesn’t turn the published deposit on again after the user has turned it off', async () => {
  const answer = late();
  await sends(900);
  storePublishedPortfolioValue({ depositShow: false });
  await answer(holding(900));
  // Three minutes exceed the retry interval, so only the stored choice of the user can prevent
  // this request.
  expect(await sends(2000, 3 * MINUTE)).toBe(false);
});

// `getDepositOfProfile` uses the id of whoever is signed in when the response arrives. If this
// response were stored, the deposit would belong to `max` and 2000 would be sent from that
// account.
test('a late response for the previous account changes neither the user nor the published deposit of the next one', async () => {
  const answer = late();
  await sends(900);
  signIn('max');
  await answer({ ...holding(900), user: { id: 'ida', kind: 'account' } });
  expect([server.user()?.id, await sends(2000, 3 * MINUTE)]).toEqual(['max', false]);
});
