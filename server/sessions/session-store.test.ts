import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { DAY, MINUTE } from '../../src/foundation/time/durations';
import type { SignedIn } from '../../tests/test-accounts';
import { advanceTime, createSignInFields, startTestServer } from '../accounts/fixture';

async function twoDevices() {
  const server = await startTestServer();
  const phone = await server.newAccount();
  advanceTime(MINUTE);
  const desk = await server.anotherDevice(phone);
  const me = (who: { token: string }) => server.as(who).get('/me');
  const trusted = async (who: SignedIn) => 'token' in (await server.post('/auth/login', createSignInFields(who)));
  return { server, phone, desk, me, trusted };
}

test('a device learns of a later sign-in and can end that session; other accounts can’t', async () => {
  const { server, phone, desk, me, trusted } = await twoDevices();
  const { recent } = await me(phone);
  expect(recent).toMatchObject([{ via: 'code', platform: 'web', ip: '127.0.0.1' }]);
  expect((await me(desk)).recent).toEqual([]);
  expect((await server.as(phone).get('/account/sessions')).sessions).toMatchObject([
    { current: true, via: 'register' },
    { current: false, id: recent[0].id },
  ]);
  expect((await me({ token: recent[0].id })).status).toBe(401);

  const end = (who: SignedIn) => server.as(who).post('/account/sessions/end', { id: recent[0].id });
  expect((await end(await server.newAccount())).code).toBe('no_session');
  expect((await end(phone)).status).toBe(200);
  expect((await me(desk)).status).toBe(401);
  expect(await trusted(desk)).toBe(false);
});

test('a stolen session that sends writes without end can’t prevent its owner from ending it', async () => {
  const { server, phone, desk, me } = await twoDevices();
  const stolen = server.as(desk);
  const writes = await Promise.all(Array.from({ length: 50 }, (_, i) => stolen.put('/profile', { about: `${i}` })));
  expect(writes.at(-1)).toMatchObject({ code: 'too_soon', retryAfter: expect.any(Number) });
  expect(await server.as(phone).post('/account/sessions/end', { others: true })).toMatchObject({ ended: 1 });
  expect((await me(desk)).status).toBe(401);
});

test('signing out leaves a device trusted; signing out everywhere only the device that requested it', async () => {
  const { server, phone, desk, me, trusted } = await twoDevices();
  for (let i = 0; i < 2; i++) expect((await server.as(desk).post('/auth/signout', {})).status).toBe(200);
  expect((await server.as(desk).post('/auth/signout', { all: true })).status).toBe(401);
  expect((await me(phone)).sessions).toBe(1);
  expect(await trusted(desk)).toBe(true);

  await server.as(phone).post('/auth/signout', { all: true, deviceKey: phone.deviceKey });
  expect((await me(phone)).status).toBe(401);
  expect([await trusted(phone), await trusted(desk)]).toEqual([true, false]);
});

test('a device that signs in again and ends its old session stays trusted', async () => {
  const { server, phone, trusted } = await twoDevices();
  const { current } = await server.as(phone).get('/account/sessions');
  const anew = await server.post('/auth/login', createSignInFields(phone));
  await server.as(anew).post('/account/sessions/end', { id: current });
  expect(await trusted(phone)).toBe(true);
});

test('a session ends when it is unused for longer than its account allows', async () => {
  const { server, phone, me } = await twoDevices();
  advanceTime(8 * DAY);
  expect(await server.as(phone).put('/account/sessions/ttl', { days: 7 })).toMatchObject({ ended: 1 });
  advanceTime(6 * DAY);
  await me(phone);
  advanceTime(6 * DAY);
  expect((await me(phone)).status).toBe(200);
  // A closed app still asks for alerts.
  advanceTime(6 * DAY);
  expect((await server.as(phone).get('/alerts/events')).status).toBe(200);
  advanceTime(DAY);
  expect((await me(phone)).status).toBe(401);
});

test('during maintenance only admins can sign in and use the server', async () => {
  const server = await startTestServer({ admins: ['boss@mail.example'] });
  const [boss, user] = [await server.newAccount('Boss@mail.example'), await server.newAccount()];
  writeFileSync(join(server.dataDir, 'conditions.json'), '{"maintenance":{"on":true}}');
  advanceTime(2000);
  expect(await server.as(user).get('/me')).toMatchObject({ status: 503, code: 'maintenance' });
  const admin = server.as(await server.anotherDevice(boss));
  expect((await admin.get('/me')).user.role).toBe('admin');

  const closed = await server.as(user).get('/service');
  expect(closed.maintenance).not.toHaveProperty('bypass');
  expect((await admin.get(`/service?rev=${closed.rev}`)).maintenance.bypass).toBe(true);
  expect((await admin.get('/config')).service.maintenance.bypass).toBe(true);
});
