import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { expect, test } from 'vitest';
import { DAY } from '../../../src/foundation/time/durations';
import { createRandomKeys, type SignedIn } from '../../../tests/test-accounts';
import { readSentEmails } from '../../../tests/sent-emails';
import {
  enableTwoFactorAuth,
  readDatabaseFiles,
  advanceTime,
  createNewPasswordFields,
  createSignInFields,
  type TestServer,
  startTestServer,
} from '../fixture';

async function withCopy() {
  const server = await startTestServer();
  const ida = await server.newAccount();
  const device = server.as(ida);
  const { rev } = await device.put('/sync/backup', { data: 'SealedDiary1', baseRev: 0 });
  const e2e = (on: boolean) => device.post('/account/e2e', { on, authKey: ida.authKey, dataKey: ida.key });
  return { server, ida, device, e2e, rev };
}

async function resetCode(server: TestServer, { user }: SignedIn) {
  await server.post('/auth/mail/code', { email: user.mail, purpose: 'reset' });
  return { email: user.mail, code: server.code(user.mail) };
}

test('a reset needs the authenticator’s code, keeps key and copy, and ends all other sessions', async () => {
  const { server, ida, device, rev } = await withCopy();
  const { next } = await enableTwoFactorAuth(server, ida);
  const proof = await resetCode(server, ida);
  const password = createNewPasswordFields();
  expect(await server.post('/auth/reset/key', proof)).toEqual({ status: 200, totpRequired: true });
  expect(await server.post('/auth/reset', { ...proof, ...password })).toEqual({ status: 200, totpRequired: true });
  const both = { ...proof, totp: next() };
  expect((await server.post('/auth/reset', { ...both, ...password })).code).toBe('bad_key');
  expect(await server.post('/auth/reset/key', both)).toMatchObject({ e2e: false, dataKey: ida.key });
  expect(await server.post('/auth/reset', { ...both, ...password })).toMatchObject({ backup: { rev }, e2e: false });

  expect((await device.get('/me')).status).toBe(401);
  expect((await server.post('/auth/reset/key', both)).code).toBe('expired');
  expect((await server.post('/auth/login', createSignInFields(ida))).code).toBe('bad_login');
  const oldDevice = await server.post('/auth/login', { ...createSignInFields(ida), authKey: password.newAuthKey });
  expect(oldDevice.codeRequired).toBe(true);
});

test.each([
  ['stays on', true],
  ['is turned off meanwhile', false],
])('a reset without the key drops the copies but not their numbers, when the mode %s', async (_, on) => {
  const { server, ida, e2e, rev } = await withCopy();
  await e2e(true);
  const proof = await resetCode(server, ida);
  expect(await server.post('/auth/reset/key', proof)).toEqual({ status: 200, e2e: true });
  await e2e(on);
  const session = await server.post('/auth/reset', { ...proof, ...createNewPasswordFields() });
  expect(session).toMatchObject({ backup: null, e2e: true });
  expect(readDatabaseFiles(server).includes('SealedDiary1')).toBe(false);
  expect((await server.as(session).put('/sync/backup', { data: 'AAAA', baseRev: 0 })).rev).toBeGreaterThan(rev);
});

test('a reset changes nothing if end-to-end encryption was turned on after the key was sent', async () => {
  const { server, ida, device, e2e, rev } = await withCopy();
  const proof = await resetCode(server, ida);
  await server.post('/auth/reset/key', proof);
  await e2e(true);
  expect(await server.post('/auth/reset', { ...proof, ...createNewPasswordFields() })).toMatchObject({ e2eLoss: true });
  expect((await device.get('/me')).backup.rev).toBe(rev);
});

test('with two-factor authentication a new password needs a code, and a used one is told from a wrong one', async () => {
  const { server, ida, device } = await withCopy();
  const { next, code } = await enableTwoFactorAuth(server, ida);
  const change = (totp?: string) =>
    device.post('/auth/password', { authKey: ida.authKey, totp, ...createNewPasswordFields() });
  expect(await change()).toMatchObject({ status: 403, code: 'totp_required' });
  expect((await change(code)).code).toBe('totp_used');
  expect((await change('000000')).code).toBe('totp_wrong');
  expect((await change(next())).status).toBe(200);
});

test('the database reveals no secret, and keeps no trace of a deleted key', async () => {
  const { server, ida, device, e2e } = await withCopy();
  const { secret, recovery } = await enableTwoFactorAuth(server, ida);
  const secrets = [ida.token, ida.deviceKey, ida.authKey, ida.key, Buffer.from(ida.key, 'base64url'), secret];
  secrets.push(readFileSync(join(server.dataDir, 'secret.key')), ...recovery.map((code) => code.replace('-', '')));
  const db = new Sqlite(join(server.dataDir, 'simulated.sqlite'), { readonly: true });
  const sealed = db.prepare('SELECT sealed FROM data_keys WHERE account = ?').pluck().get(ida.user.id) as Buffer;
  db.close();
  expect([sealed, ...secrets].filter((text) => readDatabaseFiles(server).includes(text))).toEqual([sealed]);

  expect(await e2e(true)).toMatchObject({ e2e: true, recovery: false });
  expect(readDatabaseFiles(server).includes(sealed)).toBe(false);

  const email = 'new@mail.example';
  await device.post('/auth/mail/code', { email, purpose: 'change' });
  const change = { email, code: server.code(email), authKey: ida.authKey, dataKey: ida.key };
  expect((await device.post('/account/mail', change)).user.mail).toBe(email);
  expect(await device.get('/account/security')).toMatchObject({ e2e: true, recovery: false });
  expect(await e2e(false)).toMatchObject({ e2e: false, recovery: true });
});

test('a new password ends the other sessions and keeps this one', async () => {
  const { server, ida, device, rev } = await withCopy();
  const desk = await server.anotherDevice(ida);
  const password = createNewPasswordFields();
  await device.post('/auth/password', { authKey: ida.authKey, ...password });
  expect((await device.get('/me')).sessions).toBe(1);
  const signIn = (who: SignedIn) =>
    server.post('/auth/login', { ...createSignInFields(who), authKey: password.newAuthKey });
  expect(await signIn(ida)).toMatchObject({ keyPw: password.keyPw, backup: { rev } });
  expect(await signIn(desk)).toMatchObject({ codeRequired: true });
});

test('a stolen session can’t change anything without the password, and can’t try many', async () => {
  const { ida, device } = await withCopy();
  const guess = {
    ...createRandomKeys(),
    ...createNewPasswordFields(),
    on: true,
    email: 'thief@mail.example',
    code: '123456',
  };
  const paths = ['/auth/password', '/account/mail', '/account/delete', '/account/e2e', '/account/2fa/setup'];
  for (const path of [...paths, ...paths]) {
    expect(await device.post(path, guess)).toMatchObject({ status: 403, code: 'bad_password' });
  }
  expect((await device.post('/account/delete', ida)).code).toBe('locked');
});

test('a code for a new address only works for the account that requested it, and not if the address is taken', async () => {
  const { server, ida, device } = await withCopy();
  const other = await server.newAccount();
  const ask = async (email: string) => {
    await device.post('/auth/mail/code', { email, purpose: 'change' });
    return { email, code: server.code(email) };
  };
  const free = await ask('free@mail.example');
  expect((await server.as(other).post('/account/mail', { ...free, authKey: other.authKey })).code).toBe('wrong_code');
  const taken = await ask(other.user.mail);
  expect((await device.post('/account/mail', { ...taken, authKey: ida.authKey })).code).toBe('mail_taken');
  expect((await server.post('/auth/mail/code', { email: free.email, purpose: 'change' })).status).toBe(401);
});

test('the old address is informed of a new one, and the new one of the date of the deletion', async () => {
  const { server, ida, device } = await withCopy();
  const email = 'thief@mail.example';
  await device.post('/auth/mail/code', { email, purpose: 'change' });
  await device.post('/account/mail', { email, code: server.code(email), authKey: ida.authKey });
  const { deleteAt } = await device.post('/account/delete', ida);
  expect(readSentEmails(server.dataDir).slice(-2)).toMatchObject([
    { to: [ida.user.mail], text: expect.stringContaining('t•••@mail.example') },
    { to: [email], text: expect.stringContaining(deleteAt.slice(0, 10)) },
  ]);
});

test('a deleted account is erased after its grace period; a password reset before that restores it', async () => {
  const { server, ida, device } = await withCopy();
  const stays = await server.newAccount();
  await device.post('/support/tickets', { clientId: 'a', text: 'My private words' });
  await server.as(stays).post('/account/delete', stays);
  const { days } = await device.post('/account/delete', ida);
  advanceTime(days * DAY - 1000_000);
  const proof = await resetCode(server, stays);
  await server.post('/auth/reset/key', proof);
  const back = await server.post('/auth/reset', { ...proof, ...createNewPasswordFields() });
  expect(back.restored).toBe(true);
  await server.app.close();

  advanceTime(DAY);
  const next = await startTestServer({ dataDir: server.dataDir });
  expect((await next.as(back).get('/me')).status).toBe(200);
  expect((await next.post('/auth/login', createSignInFields(ida))).code).toBe('bad_login');
  const traces = [ida.user.id, ida.user.mail, 'SealedDiary1', 'My private words'];
  expect(traces.filter((text) => readDatabaseFiles(next).includes(text))).toEqual([]);
});

test('a server whose key is lost doesn’t start with a new one', async () => {
  const { app, dataDir } = await startTestServer();
  await app.close();
  const secretKey = readFileSync(join(dataDir, 'secret.key'), 'utf8');
  rmSync(join(dataDir, 'secret.key'));
  await expect(startTestServer({ dataDir })).rejects.toThrow(/secret\.key/);
  expect((await (await startTestServer({ dataDir, secretKey })).get('/health')).ok).toBe(true);
});
