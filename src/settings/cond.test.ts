// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import { NOON, advanceTime, startApp, useFreshDevice } from '../../tests/fakes/settings-app';
import { HOUR, MINUTE } from '../foundation/time/durations';

const HIDDEN = { show: { free: false } };

beforeEach(useFreshDevice);

async function withConfig(config: object) {
  const app = await startApp();
  app.answers['/config'] = { rev: 'a', items: {}, ...config };
  app.cond.start();
  await advanceTime(0);
  return app;
}

test('before the first response the library and the bot are hidden, except from an administrator', async () => {
  localStorage.setItem('qz-aux-qz-conditions', '{"cfg":{"items":7,"events":{}},"skew":"x","dismissed":3}');
  const { cond, server } = await startApp();
  expect([cond.skinOpen('spb'), cond.season(), cond.banners(), cond.now()]).toEqual([true, 'autumn', [], NOON]);
  expect(cond.feature('bot')).toMatchObject({ visible: false, hidden: true });
  server.isAdmin = () => true;
  expect(cond.feature('bot')).toMatchObject({ visible: true, hidden: true });
});

test.each([
  [{ 'feature:markets': HIDDEN }, [false, false]],
  [{ 'feature:mk-etf': HIDDEN }, [true, true]],
  [{ 'feature:markets': HIDDEN, 'feature:mk-liq': {}, 'feature:mk-etf': HIDDEN }, [true, false]],
  [
    Object.fromEntries(['mcap', 'fng', 'difficulty', 'etf', 'liq'].map((id) => [`feature:mk-${id}`, HIDDEN])),
    [false, false],
  ],
])('the markets page is one item, or five once the server lists them separately: %j', async (items, seen) => {
  const { cond } = await withConfig({ items });
  expect(['markets', 'mk-etf'].map((name) => cond.feature(name).visible)).toEqual(seen);
});

test('conditions are requested at every start, but on a return only after half an hour or if the clock was put back', async () => {
  await withConfig({});
  const { cond, times } = await withConfig({});
  const askedOnReturn = async (at: number): Promise<number> => {
    vi.setSystemTime(at);
    cond.onResume();
    cond.onResume();
    await advanceTime(0);
    return times('/config');
  };
  expect(await askedOnReturn(NOON + 10 * MINUTE)).toBe(1);
  expect(await askedOnReturn(NOON + 31 * MINUTE)).toBe(2);
  expect(await askedOnReturn(NOON - HOUR)).toBe(3);
});

test('a banner appears and disappears by the server’s clock, and a dismissed one doesn’t return', async () => {
  const app = await startApp();
  const ahead = 5 * HOUR;
  const event = { id: 'e', title: '<b>', banner: true, from: NOON + ahead + MINUTE, to: NOON + ahead + 2 * MINUTE };
  const events = [null, { id: 'odd', title: 'Odd', banner: true, from: 0, to: 'never' }, event, { ...event, id: 'f' }];
  app.answers['/config'] = async () => {
    vi.setSystemTime(NOON + 400);
    return { items: {}, events, at: NOON + ahead + 200 };
  };
  app.cond.start();
  await advanceTime(MINUTE);
  expect(app.cond.now() - Date.now()).toBe(ahead);
  await advanceTime(1500);
  expect(app.events).toEqual([{ fetched: true }, { tick: true }]);
  expect(String(app.cond.bannerHtml())).toContain('&lt;b&gt;');
  app.cond.dismiss('e');
  expect((await startApp()).cond.banners().map(({ id }) => id)).toEqual(['f']);
  await advanceTime(MINUTE);
  expect((await startApp()).cond.banners()).toEqual([]);
});

test.each([[{ items: [] }], [{ items: 'all' }], ['text'], [new Error('offline')]])(
  'an invalid response leaves the conditions unchanged, and they are requested again later: %j',
  async (answer) => {
    const { cond, answers, times } = await withConfig({ items: { 'theme:spb': HIDDEN } });
    answers['/config'] = answer;
    expect(await cond.fetch(true)).toBe(false);
    await advanceTime(6 * HOUR);
    expect(times('/config')).toBe(3);
    expect((await startApp()).cond.skinVisible('spb')).toBe(false);
  },
);

test('listeners learn of a hidden item, also when the first request for it fails', async () => {
  const { QZ, cond, notice, answers } = await withConfig({ service: { rev: 's1', cond: 'a' } });
  const seen: boolean[] = [];
  QZ.on('cond', () => seen.push(cond.skinVisible('spb')));
  const service = { rev: 's2', cond: 'b' };
  Object.assign(answers, { '/service': service, '/config': new Error('offline') });
  notice.start();
  await advanceTime(0);
  Object.assign(answers, {
    '/service': { same: true },
    '/config': { rev: 'b', items: { 'theme:spb': HIDDEN }, service },
  });
  await advanceTime(MINUTE);
  expect(seen).toEqual([true, false]);
  expect(cond.setService(service)).toBe(false);
});
