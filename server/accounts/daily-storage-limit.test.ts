import { Readable } from 'node:stream';
import { setImmediate as letItBegin } from 'node:timers/promises';
import Fastify from 'fastify';
import { expect, test } from 'vitest';
import { createRandomKeys, createRandomEmail } from '../../tests/test-accounts';
import { DAY, WEEK } from '../../src/foundation/time/durations';
import { cloudCopyRoutes } from '../cloud-copies';
import { openDatabase } from '../database';
import { addErrorHandlers } from '../requests/responses/error-handlers';
import { advanceTime } from './fixture';
import { limitDailyStoragePerClient } from './daily-storage-limit';
import { createAccountServices } from './services';

const SIZE = 300_000;

/**
 * Creates a server on which all accounts behind one network address together may store ten megabytes per day, and the
 * new ones among them four. IPv6 addresses with the same first 48 bits count as one network address.
 */
async function smallServer() {
  const db = openDatabase(':memory:');
  const settings = { port: 0, host: '', dataDir: '', pageDir: null, simulated: true, marketRate: 1 };
  const office = createAccountServices(db, { ...settings, secretKey: 'x'.repeat(32) });
  const api = Fastify();
  addErrorHandlers(api);
  limitDailyStoragePerClient(api, office, { all: 10_000_000, ofNew: 4_000_000 });
  await api.register(cloudCopyRoutes(office));
  api.post('/v1/account/leave', async () => ({}));
  advanceTime(0);

  function newAccount() {
    const keys = createRandomKeys();
    const { id } = office.accounts.create(createRandomEmail(), keys, keys.dataKey);
    const caller = { ip: '', platform: '', version: '', language: 'en' } as const;
    const token = office.sessions.create(id, { device: '', deviceKey: null, via: 'register' }, caller);
    const send = async (remoteAddress: string, method: 'PUT' | 'POST', url: string, payload: object) => {
      advanceTime(3000);
      const answer = await api.inject({
        method,
        url,
        payload,
        remoteAddress,
        headers: { authorization: `Bearer ${token}` },
      });
      return answer.statusCode === 200 ? 'stored' : (answer.json().code as string);
    };
    /** Begins an upload whose headers announce a body of `length` bytes, but sends none of it. */
    const promise = async (remoteAddress: string, length: number) => {
      const about = { 'content-type': 'application/json', 'content-length': `${length}` };
      const payload = new Readable({ read() {} });
      void api.inject({
        method: 'PUT',
        url: '/sync/backup',
        payload,
        remoteAddress,
        headers: { ...about, authorization: `Bearer ${token}` },
      });
      await letItBegin();
    };
    return {
      promise,
      leave: (from: string) => send(from, 'POST', '/v1/account/leave', { because: 'x'.repeat(1000) }),
      upload: (from: string, baseRev = office.cloudCopies.findLatest(id)?.rev ?? 0) =>
        send(from, 'PUT', '/sync/backup', { data: 'A'.repeat(SIZE), baseRev }),
    };
  }
  const getStoredBytes = () => Number(db.prepare('SELECT total(size) FROM copies').pluck().get());
  return { newAccount, kept: getStoredBytes };
}

const site = (turn: number): string => `2001:db9:7:${turn.toString(16)}::1`;

test('many new accounts behind one network can’t store more than the daily limit, and older ones still find room', async () => {
  const { newAccount, kept: getStoredBytes } = await smallServer();
  const [old, young] = [newAccount(), newAccount()];
  advanceTime(WEEK);
  const answers: string[] = [];
  for (let turn = 0; turn < 30; turn++) answers.push(await newAccount().upload(site(turn)));
  expect(answers.filter((answer) => answer === 'stored')).toHaveLength(13);
  expect([answers.at(-1), getStoredBytes()]).toEqual(['too_many', 13 * SIZE]);

  expect(await old.upload(site(99))).toBe('stored');
  const last = newAccount();
  expect([await last.upload(site(1)), await last.leave(site(1)), await last.upload('198.51.100.7')]).toEqual([
    'too_many',
    'stored',
    'stored',
  ]);
  advanceTime(DAY + 3_600_000);
  expect([await last.upload(site(1)), await young.upload(site(1))]).toEqual(['stored', 'stored']);
});

test('a client that announces much data and sends nothing takes no room from others behind its address', async () => {
  const { newAccount } = await smallServer();
  const [stranger, neighbour] = [newAccount(), newAccount()];
  for (const length of [3_900_000, 200_000, 200_000]) await stranger.promise(site(1), length);
  expect(await neighbour.upload(site(1))).toBe('stored');
});

test('a copy counts only with what it adds, so a busy family never reaches the limit', async () => {
  const { newAccount, kept: getStoredBytes } = await smallServer();
  const family = [newAccount(), newAccount(), newAccount(), newAccount()];
  for (let turn = 0; turn < 20; turn++) {
    for (const person of family) {
      expect([await person.upload('198.51.100.1', 1), await person.upload('198.51.100.1')]).toEqual([
        'conflict',
        'stored',
      ]);
    }
  }
  expect(getStoredBytes()).toBe(4 * 3 * SIZE);
});
