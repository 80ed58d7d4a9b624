// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { createHost } from '../../../tests/fakes/simulated-host';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import { HOUR, MINUTE, SECOND } from '../../foundation/time/durations';
import { createDiaryWithHoldings, createTestRule, startAlerts, installFakeClock } from '../fixture';

installFakeClock();

/** Starts the app with these alerts on a native host. The mock `request` returns the server’s responses. */
async function start(rules: StoredAlertRule[], kind: 'android' | 'windows' = 'android') {
  const started = await startAlerts(createDiaryWithHoldings(rules), (own) => createHost({ kind, ...own }));
  await Promise.all([import('../../market/liq'), import('../../market/markets')]);
  const request = vi.fn<(method: string, path: string) => Promise<unknown>>();
  // Liquidations are requested only while `enabled` returns true. The fake server is installed
  // after the app has started, and tests set the answers of `request` later.
  Object.assign(started.QZ, { server: { enabled: () => true, signedIn: () => false, tryBases: () => [], request } });
  return { ...started, request };
}

/**
 * The time comes from the fake clock when `event` is called, so an event passed to `look(15, …)`
 * is already 15 seconds old when it is checked.
 */
function event(id: number, usd: number, ago = 0) {
  return { id, at: Date.now() - ago, sym: 'BTC', side: 'long', usd, price: 50_000, ex: 'okx' };
}

test('new liquidations are reported once and together, and old ones aren’t reported', async () => {
  const { alerts, request, files, asked } = await start([createTestRule('r', { type: 'liq', sym: 'BTC', min: 1e6 })]);
  // Moves the clock first, then runs one check. Every page gets the same answer, and null makes
  // the request fail. The result holds the number of fired rules and the id stored afterwards.
  const look = async (seconds: number, answer: object | null) => {
    vi.setSystemTime(Date.now() + seconds * SECOND);
    request.mockImplementation(async () => answer ?? Promise.reject(new Error('silent')));
    return [await alerts.liqTick(), Number(files.get('liq-seen.json'))];
  };
  expect(await look(0, { items: [event(7, 9e6)], last: 7 })).toEqual([0, 7]);
  // Both events go into one firing, so the count is 1. The stored id is 9, that of the last item,
  // and not 10, because no further page is announced.
  expect(await look(15, { items: [event(8, 2e6), event(9, 5e6)], last: 10 })).toEqual([1, 9]);
  expect(request.mock.calls.map(([, path]) => path)).toEqual(['/liq?limit=1', '/liq?after=7&limit=200&min=1000000']);
  expect(asked('notifyKind')).toEqual([['114', expect.stringContaining('2 ликвидации'), expect.any(String), 'liq']]);
  // Liquidations during the alert’s cooldown are reported after it, from any number of pages.
  expect(await look(20, { items: [event(11, 2e6)], last: 11 })).toEqual([0, 9]);
  request.mockClear();
  // This answer is used up by the first page, and the second page gets the answer passed to
  // `look`. The 20 and 10 seconds together end the cooldown of 30 seconds.
  request.mockResolvedValueOnce({ items: [event(10, 2e6)], last: 11, more: true });
  expect(await look(10, { items: [event(11, 3e6)], last: 11 })).toEqual([1, 11]);
  expect(request.mock.calls.map(([, path]) => path.split('&')[0])).toEqual(['/liq?after=9', '/liq?after=10']);
  expect(alerts.log()[0]?.title.replace(/\s/g, ' ')).toBe('BTC: 2 ликвидации на 5,00 млн $');
  // The cases are: no response, only old events with more to come, a gap since the last check, and a server whose
  // numbers start again.
  expect(await look(60, null)).toEqual([0, 11]);
  // All five pages promise more, so `last` (900) is stored instead of the item's id. The event is
  // 11 minutes old, over the limit of 10.
  expect(await look(0, { items: [event(12, 2e6, 11 * MINUTE)], last: 900, more: true })).toEqual([0, 900]);
  expect(await look(0, { items: [event(950, 2e6)], last: 990, gap: true })).toEqual([0, 990]);
  expect(await look(0, { items: [], last: 3 })).toEqual([0, 3]);

  // The device’s clock is an hour fast, so the age of an event is computed from the server’s time.
  const now = Date.now() + 60 * SECOND - HOUR;
  // After `look` has added its 60 seconds, `now` is exactly an hour behind the device. The event
  // is then one second old, whereas the device's clock would make it too old to report.
  const lately = { ...event(5, 2e6), at: now - SECOND };
  expect(await look(60, { items: [lately], last: 5, now })).toEqual([1, 5]);

  // Switching the rule off and on makes the next check a first one again: id 20 is stored, but its
  // liquidation isn't reported, although the cooldown is over.
  alerts.switchRule('r', false);
  alerts.switchRule('r', true);
  expect(await look(60, { items: [event(20, 9e6)], last: 20 })).toEqual([0, 20]);
});

test('a new mining difficulty and a new day of ETF flows are reported to the alerts that watch them', async () => {
  const flows = (
    [
      ['in', 0],
      ['out', 0],
      ['any', 200],
    ] as const
  ).map(([dir, min]) => createTestRule(dir, { type: 'mkEtf', dir, min }));
  // An outflow of 120.5 fires only `out`: `in` has the wrong direction, and `any` needs at least
  // 200.
  const { alerts, request, files, asked } = await start([createTestRule('diff', { type: 'mkDiff' }), ...flows]);
  const look = (height: number | null, d: string) => {
    const last = height && { height, d: '2024-03-05', change: 0.0123, difficulty: 79.35e12 };
    request.mockResolvedValue({
      items: [
        { id: 'difficulty', summary: { last } },
        { id: 'etf', summary: { d, total: -120.5 } },
      ],
    });
    return alerts.mkTick();
  };
  // The first value seen of each kind is only remembered, and the earlier day 2024-03-01 isn't
  // news after 2024-03-04. The third check fires `diff` and `out`, and repeating it fires nothing.
  expect([
    await look(null, '2024-03-04'),
    await look(1, '2024-03-01'),
    await look(2, '2024-03-05'),
    await look(2, '2024-03-05'),
  ]).toEqual([0, 0, 2, 0]);
  expect(alerts.log().map(({ alert, title, body }) => `${alert}: ${title} | ${body}`.replace(/\s/g, ' '))).toEqual([
    'out: Bitcoin-ETF: отток 120,5 млн $ за день | 5 мар · итог по спотовым фондам США',
    'diff: Сложность сети пересчитана: +1,23% | Новая сложность 79,35 T · 5 мар',
  ]);
  // Another device has already reported both events, and this device hasn’t checked since.
  files.set('mk-seen.json', JSON.stringify({ diff: '1', etf: '2024-03-01' }));
  await look(2, '2024-03-05');
  // Both counts stay at 2 although the stored marks were set back, so the marks alone don't decide
  // what is reported.
  expect([alerts.log().length, asked('notify').length]).toEqual([2, 2]);
  for (const { id } of alerts.list()) alerts.switchRule(id, false);
  expect(files.get('mk-seen.json')).toBe('null');
});

test.each([
  ['android', 0],
  ['windows', 2],
] as const)('while the app is hidden on %s, liquidations are requested %i times', async (kind, looks) => {
  const { alerts, request } = await start([createTestRule('r', { type: 'liq', min: 1 })], kind);
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  alerts.startLiq();
  // With a check every 15 seconds, 30 seconds allow two requests. The async variant also lets the
  // promises of each check settle between timers.
  await vi.advanceTimersByTimeAsync(30 * SECOND);
  expect(request).toHaveBeenCalledTimes(looks);
});
