import { expect, test } from 'vitest';
import { MINUTE } from '../../src/foundation/time/durations';
import { readDatabaseFiles, advanceTime, startTestServer } from '../accounts/fixture';
import { openDatabase } from '../database';
import type { ServerAlertRule } from './rules';
import { AlertChecker } from './alert-checker';

const ABOVE = { id: 'r', type: 'price', sym: 'BTCUSDT', cond: 'above', value: 100, repeat: 'each' } as const;
const JUMP = { id: 'r', type: 'jump', sym: 'BTCUSDT', window: 15, value: 5, dir: 'any', repeat: 'each' } as const;

/**
 * Checks an alert rule every ten minutes, once for each price, and returns the indexes of the checks at which it fired.
 * The device sends the rule again before each check. A price of null means that the exchange didn't respond.
 */
async function firings(
  rule: ServerAlertRule | ((look: number) => ServerAlertRule),
  prices: (number | null)[],
): Promise<number[]> {
  const db = openDatabase(':memory:');
  db.exec("INSERT INTO accounts (id, mail, created) VALUES ('a', 'a@mail.example', 0)");
  const left = [...prices];
  const watch = new AlertChecker(db, async () => [
    { sym: 'BTCUSDT', p: left.shift() ?? (await Promise.reject(new Error())) },
  ]);
  const fired: number[] = [];
  let since = 0;
  for (const look of prices.keys()) {
    advanceTime(10 * MINUTE);
    watch.replaceRules('a', [typeof rule === 'function' ? rule(look) : rule]);
    await watch.checkAll();
    const { items, last } = watch.listEvents('a', since);
    fired.push(...items.map(() => look));
    since = last;
  }
  expect(watch.listEvents('somebody else', 0).items).toEqual([]);
  return fired;
}

test.each<[string, Parameters<typeof firings>[0], (number | null)[], number[]]>([
  ['each crossing', ABOVE, [99, 101, 102, null, 102, 99, 100], [1, 6]],
  ['once', { ...ABOVE, repeat: 'once' }, [101, 99, 101], [0]],
  [
    'once more when it was changed',
    (look) => ({ ...ABOVE, repeat: 'once', value: look ? 90 : 80 }),
    [95, 95, 95],
    [0, 1],
  ],
  ['daily', { ...ABOVE, cond: 'below', repeat: 'day' }, Array(150).fill(50), [0, 145]],
  ['never at a price of zero', { ...ABOVE, cond: 'below' }, [0], []],
  ['a move within its window only', JUMP, [100, 103, 106, 112, 119, 119, 110], [3, 6]],
  ['a move of its own direction', { ...JUMP, dir: 'down' }, [100, 110, 100], [2]],
])('a rule fires: %s', async (_, rule, prices, looks) => {
  expect(await firings(rule, prices)).toEqual(looks);
});

test('rules that are sent again and again leave only their account’s latest alerts', async () => {
  const db = openDatabase(':memory:');
  db.exec("INSERT INTO accounts (id, mail, created) VALUES ('a', 'a@mail.example', 0), ('b', 'b@mail.example', 0)");
  const watch = new AlertChecker(db, async () => [{ sym: 'BTCUSDT', p: 101 }]);
  watch.replaceRules('b', [ABOVE]);
  for (let look = 0; look < 6; look++) {
    const anew = Array.from({ length: 120 }, (_, place) => ({ ...ABOVE, id: `${look} ${place}` }));
    watch.replaceRules('a', anew);
    await watch.checkAll();
  }
  const kept = db
    .prepare('SELECT account, count(*) AS count, max(id) AS last FROM alert_events GROUP BY account')
    .all();
  expect(kept).toEqual([
    { account: 'a', count: 500, last: 721 },
    { account: 'b', count: 1, last: expect.any(Number) },
  ]);
});

test('other requests are served between thousands of rules for a popular coin, and each rule is checked', async () => {
  const db = openDatabase(':memory:');
  const watch = new AlertChecker(db, async () => [{ sym: 'BTCUSDT', p: 101 }]);
  const rules = Array.from({ length: 120 }, (_, place) => ({ ...ABOVE, id: `${place}` }));
  for (let account = 0; account < 100; account++) {
    db.prepare('INSERT INTO accounts (id, mail, created) VALUES (?, ?, 0)').run(
      `${account}`,
      `${account}@mail.example`,
    );
    watch.replaceRules(`${account}`, rules);
  }
  let served = 0;
  const guest = setInterval(() => served++, 0);
  const began = process.cpuUsage();
  await watch.checkAll();
  const { user, system } = process.cpuUsage(began);
  clearInterval(guest);
  // A fast machine has less time for other requests, because the work is done sooner.
  expect(served).toBeGreaterThan(Math.min(10, (user + system) / 10_000));
  expect(db.prepare('SELECT count(*) FROM alert_events').pluck().get()).toBe(100 * rules.length);
});

test('a device learns that the server checks rules, and its list is accepted', async () => {
  const server = await startTestServer();
  const device = server.as(await server.newAccount());
  await expect.poll(async () => (await server.get('/health')).features.alerts).toBe(true);
  expect((await device.put('/alerts', { rules: [ABOVE, { ...JUMP, id: 'j' }] })).status).toBe(200);
  expect((await device.put('/alerts', { rules: Array.from({ length: 121 }, () => ABOVE) })).status).toBe(400);
  expect(await device.get('/alerts/events?since=7')).toMatchObject({ items: [], last: 7 });
});

test('only the known fields of a rule are stored, and an account’s writes are limited, whatever they change', async () => {
  const server = await startTestServer();
  const account = await server.newAccount();
  const [phone, desk] = [server.as(account), server.as(await server.anotherDevice(account))];
  expect((await phone.put('/alerts', { rules: [{ ...ABOVE, note: 'secret', toString: 1 }, JUMP] })).status).toBe(200);
  expect(readDatabaseFiles(server).includes('secret')).toBe(false);

  const writes = Array.from({ length: 40 }, (_, i) => (i % 2 ? phone : desk).put('/profile', { about: `${i}` }));
  const statuses = (await Promise.all(writes)).map(({ status }) => status);
  expect([statuses.filter((status) => status === 200).length, statuses.at(-1)]).toEqual([39, 429]);
  expect(await desk.put('/alerts', { rules: [] })).toMatchObject({ code: 'too_soon', retryAfter: expect.any(Number) });
  expect((await phone.get('/profile')).status).toBe(200);
  expect((await server.as(await server.newAccount()).put('/alerts', { rules: [] })).status).toBe(200);
});
