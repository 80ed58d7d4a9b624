/*
 * Checks signing up, signing in, password resets and two-factor authentication through requests to
 * a test server, which each test with requests starts for itself. The tests move the clock with
 * `advanceTime` to get past waiting times, read codes from sent e-mails with `server.code`, and
 * use `server.as` to send as a signed-in device or from another network address. Order matters
 * within a test, because failed attempts, sent e-mails and used codes add up on its server. The
 * last test calls the check of authenticator codes directly.
 */
import { expect, test } from 'vitest';
import { DAY, HOUR, MINUTE } from '../../../src/foundation/time/durations';
import { createRandomKeys } from '../../../tests/test-accounts';
import { readSentEmails } from '../../../tests/sent-emails';
import { findTotpTimeStep } from '../two-factor-auth';
import {
  enableTwoFactorAuth,
  advanceTime,
  createNewPasswordFields,
  createSignInFields,
  startTestServer,
} from '../fixture';

const MAIL = 'ida@mail.example';
/**
 * Returns a six-digit code that differs from the given one. The modulo turns 999999 into 000000,
 * and the padding restores the zeros that `Number` drops, so 000041 becomes 000042.
 */
const wrong = (code: string) => String((Number(code) + 1) % 1e6).padStart(6, '0');

test('a sign-up needs the code from the e-mail, can be repeated, and the address works in any spelling', async () => {
  const server = await startTestServer({ admins: [MAIL] });
  const keys = createRandomKeys();
  await server.post('/auth/mail/code', { email: ' Ida@Mail.example ', purpose: 'register' });
  const body = { email: MAIL, code: server.code(MAIL), ...keys, device: 'phone' };
  // Neither this wrong code nor the refused number of rounds below uses up the real code, which
  // still has to work for the sign-up after them.
  expect(await server.post('/auth/register', { ...body, code: wrong(body.code) })).toMatchObject({
    code: 'wrong_code',
  });
  expect(await server.post('/auth/register', { ...body, iter: 1000 })).toMatchObject({ code: 'bad_key' });

  const session = await server.post('/auth/register', body);
  expect(session).toMatchObject({ backup: null, e2e: false, user: { kind: 'account', mail: MAIL, role: 'admin' } });
  // Nine minutes stay just below the ten after which a code expires. The identical request gets
  // the same session again, while one with other keys counts as a second use of the code.
  advanceTime(9 * MINUTE);
  expect(await server.post('/auth/register', body)).toEqual(session);
  expect(await server.post('/auth/register', { ...body, ...createRandomKeys() })).toMatchObject({ code: 'expired' });

  // The device key makes this a known device, so no code is needed. `legacyKeyPw` must have no
  // effect: the response still carries the `keyPw` from the sign-up.
  const again = { email: 'IDA@mail.example', authKey: keys.authKey, deviceKey: session.deviceKey, legacyKeyPw: 'x' };
  expect(await server.post('/auth/prelogin', again)).toMatchObject({ salt: keys.salt, iter: keys.iter });
  const signedIn = await server.post('/auth/login', again);
  expect(signedIn).toMatchObject({ keyPw: keys.keyPw, user: session.user });
  expect(signedIn).not.toHaveProperty('dataKey');
});

test('an address with an account can’t be told from one without', async () => {
  const server = await startTestServer({ unlimited: true });
  await server.newAccount(MAIL);
  advanceTime(0);
  // Collects the answers to a fixed series of requests for one address. The salts of two addresses
  // differ, so only their length and whether a repeated request returns the same salt are
  // compared.
  const probe = async (email: string) => {
    const { salt, ...rest } = await server.post('/auth/prelogin', { email });
    const answers = [rest, salt.length, salt === (await server.post('/auth/prelogin', { email })).salt];
    for (const purpose of ['register', 'reset', 'reset']) {
      answers.push(await server.post('/auth/mail/code', { email, purpose }));
    }
    expect(answers.at(-1)).toMatchObject({ code: 'too_soon', retryAfter: 60, sent: true });
    answers.push(await server.post('/auth/reset/key', { email, code: 'none' }));
    answers.push(await server.post('/auth/register', { email, code: 'none', ...createRandomKeys() }));
    // If failed attempts were counted or answered differently for real accounts, the two lists
    // would differ here.
    for (let i = 0; i < 11; i++) answers.push(await server.post('/auth/login', { email, ...createRandomKeys() }));
    return answers;
  };
  expect(await probe('nobody@mail.example')).toEqual(await probe(MAIL));

  // The minute ends the waiting time for another e-mail. Whoever has the code from the mailbox may
  // learn that the address is taken, because the code proves that the mailbox is theirs.
  advanceTime(MINUTE);
  await server.post('/auth/mail/code', { email: MAIL, purpose: 'register' });
  const taken = await server.post('/auth/register', { email: MAIL, code: server.code(MAIL), ...createRandomKeys() });
  expect(taken.code).toBe('mail_taken');
});

test('a code stays valid when it is requested again too early, but not after five wrong ones or ten minutes', async () => {
  const server = await startTestServer();
  const { authKey } = await server.newAccount(MAIL);
  // Without `device`, the server doesn't treat a second request with the same code as a
  // repetition, so using a code twice gives `expired` below.
  const signIn = (code?: string) => server.post('/auth/login', { email: MAIL, authKey, code });
  advanceTime(0);
  expect(await signIn()).toEqual({ status: 200, codeRequired: true, email: 'i•••@mail.example' });
  advanceTime(20_000);
  // Of the 60 seconds between two e-mails, 20 have passed, which leaves 40. No new code is sent,
  // and the first one must still work in the next line.
  expect(await signIn()).toMatchObject({ codeRequired: true, retryAfter: 40 });
  expect(await signIn(server.code(MAIL))).toHaveProperty('deviceKey');
  expect(await signIn(server.code(MAIL))).toMatchObject({ code: 'expired' });

  await signIn();
  for (let i = 0; i < 5; i++) expect((await signIn(wrong(server.code(MAIL)))).code).toBe('wrong_code');
  // After five wrong codes, even the right one is refused.
  expect((await signIn(server.code(MAIL))).code).toBe('too_many_attempts');

  advanceTime(MINUTE);
  await signIn();
  advanceTime(10 * MINUTE);
  expect((await signIn(server.code(MAIL))).code).toBe('expired');
});

test('a device that got no response to its code can repeat the request, and no other device can', async () => {
  const server = await startTestServer();
  const { authKey } = await server.newAccount(MAIL);
  const asking = { email: MAIL, authKey, device: 'phone' };
  await server.post('/auth/login', asking);
  const body = { ...asking, code: server.code(MAIL) };
  // Repetitions are recognized by address, `authKey`, device name, code and authenticator code.
  // `legacyKeyPw` isn't among them, so a different value still returns the first token.
  const { token } = await server.post('/auth/login', { ...body, legacyKeyPw: 'first' });
  expect(await server.post('/auth/login', { ...body, legacyKeyPw: 'second' })).toMatchObject({ token });
  // Another device name makes this a new sign-in, which finds the code already used. With other
  // keys, the next request fails earlier, because the password is checked before the code.
  expect(await server.post('/auth/login', { ...body, device: 'desk' })).toMatchObject({ code: 'expired' });
  expect(await server.post('/auth/login', { ...body, ...createRandomKeys() })).toMatchObject({ code: 'bad_login' });
  // Signing out ends the session that a repetition would return. The old request must not bring it
  // back or open a new one.
  await server.as({ token }).post('/auth/signout', {});
  expect(await server.post('/auth/login', body)).toMatchObject({ code: 'expired' });
});

test('wrong passwords from many networks lock an account for new devices only; those from one network lock that network', async () => {
  const server = await startTestServer();
  const [ida, other] = [await server.newAccount(MAIL), await server.newAccount()];
  const guess = (email: string, from: string) =>
    server.as(undefined, from).post('/auth/login', { email, ...createRandomKeys() });
  // Sends the right password but the device key of another account, which the server must treat
  // like an unknown device.
  const newDevice = (from = '10.2.2.2') =>
    server.as(undefined, from).post('/auth/login', { ...createSignInFields(ida), deviceKey: other.deviceKey });
  // The 99 guesses come from ten addresses, at most ten from each. That is well below the 30 that
  // lock a single network at the end of this test, so what adds up here is the count of the
  // account.
  for (let i = 0; i < 99; i++) expect((await guess(MAIL, `10.0.0.${i % 10}`)).code).toBe('bad_login');
  expect(await newDevice()).toMatchObject({ codeRequired: true });
  // This is the hundredth wrong password. The one after it is refused as locked, and so is a new
  // device with the right password.
  await guess(MAIL, '10.0.0.9');
  expect((await guess(MAIL, '10.0.0.0')).code).toBe('locked');
  const locked = await newDevice();
  expect(locked).toMatchObject({ status: 429, code: 'locked' });
  // The same network as the refused new device, but with the owner's own device key.
  expect(await server.as(undefined, '10.2.2.2').post('/auth/login', createSignInFields(ida))).toHaveProperty('token');
  // From a network in which the owner is signed in, a new device can still sign in.
  expect(await newDevice('127.0.0.1')).toMatchObject({ codeRequired: true });
  // `retryAfter` is in seconds, the clock in milliseconds.
  advanceTime(locked.retryAfter * 1000);
  expect(await newDevice()).toMatchObject({ codeRequired: true });

  // Each guess names a different address, so no account collects more than one failure and only
  // the network can be what gets locked. A signed-in device in it can still make a change that
  // needs the password.
  for (let i = 0; i < 30; i++) await guess(`${i}@mail.example`, '127.0.0.1');
  expect((await guess('next@mail.example', '127.0.0.1')).code).toBe('locked');
  expect(await server.as(ida).post('/account/e2e', { ...ida, on: true })).toMatchObject({ e2e: true });
});

test('too many requests from one address keep out new devices only, and those of a trusted device only itself', async () => {
  const server = await startTestServer();
  // Takes the device key out of the fields, so `ida` signs in like a new device and `known` adds
  // the key again.
  const { deviceKey, ...ida } = createSignInFields(await server.newAccount(MAIL));
  advanceTime(0);
  // Together with the next loop, 300 requests come from one address. The empty ones count too,
  // although they lack required fields.
  for (let i = 0; i < 60; i++) await server.post('/auth/login', {});
  for (let i = 0; i < 240; i++) await server.post('/auth/reset/key', { email: MAIL, code: '1' });
  expect((await server.post('/auth/login', ida)).code).toBe('too_soon');
  expect(await server.post('/auth/prelogin', ida)).toHaveProperty('salt');
  const known = (device: string) => server.post('/auth/login', { ...ida, deviceKey, device });
  // The device name changes each time but the key stays the same. The 61st request is refused, so
  // a new name doesn't start a new count.
  for (let i = 0; i < 60; i++) expect(await known(`${i}`)).toHaveProperty('token');
  expect((await known('once more')).code).toBe('too_soon');
});

test('wrong codes and requested e-mails of others leave the owner’s code for a new password valid', async () => {
  const server = await startTestServer();
  const { user, key } = await server.newAccount(MAIL);
  const stranger = server.as(undefined, '10.0.0.1');
  const ask = { email: user.mail, purpose: 'reset' };
  advanceTime(0);
  await server.post('/auth/mail/code', ask);
  const proof = { email: MAIL, code: server.code(MAIL) };
  const errorCodes = [];
  for (let i = 0; i < 6; i++) {
    errorCodes.push((await stranger.post('/auth/reset/key', { ...proof, code: wrong(proof.code) })).code);
  }
  // The sixth attempt is refused for the stranger, yet the next line succeeds with the same code
  // from the owner's address. Wrong codes therefore count per client.
  expect(errorCodes).toEqual([...Array(5).fill('wrong_code'), 'too_many_attempts']);
  // Needed before the reset: it stores the note about the data key, without which `/auth/reset`
  // answers `bad_key`. The note and the code must both survive the e-mail that the stranger
  // requests next.
  expect((await server.post('/auth/reset/key', proof)).dataKey).toBe(key);
  advanceTime(MINUTE);
  expect((await stranger.post('/auth/mail/code', ask)).status).toBe(200);
  expect(await server.post('/auth/reset', { ...proof, ...createNewPasswordFields() })).toHaveProperty('token');
});

test('a server whose clock was set back sends e-mails at once', async () => {
  const server = await startTestServer();
  const ask = () => server.post('/auth/mail/code', { email: MAIL, purpose: 'register' });
  advanceTime(2 * HOUR);
  expect((await ask()).status).toBe(200);
  // The first e-mail now lies two hours in the future. A plain subtraction would ask for a wait of
  // two hours and a minute.
  advanceTime(-2 * HOUR);
  expect((await ask()).status).toBe(200);
});

test('the owner of an address without an account is told once that somebody has entered it, and not again', async () => {
  const server = await startTestServer();
  const known = await server.newAccount();
  // `MAIL` comes twice and should be told once. The fourth unknown address, `c`, gets no e-mail
  // although its request succeeds, while the known account after it still gets one.
  for (const mail of [MAIL, MAIL, 'a@mail.example', 'b@mail.example', 'c@mail.example', known.user.mail]) {
    advanceTime(MINUTE);
    expect((await server.post('/auth/mail/code', { email: mail, purpose: 'reset' })).status).toBe(200);
  }
  const told = readSentEmails(server.dataDir).filter(
    ({ subject }) => subject === 'Jovimar' || subject.includes('password'),
  );
  expect(told.flatMap(({ to }) => to)).toEqual([MAIL, 'a@mail.example', 'b@mail.example', known.user.mail]);
});

test('behind a proxy, neither a forged header nor another address of the same network avoids the limits', async () => {
  const { app } = await startTestServer({ trustProxy: '127.0.0.1' });
  const guess = async (email: string, from: string, remoteAddress = '127.0.0.1') => {
    const [payload, headers] = [{ email, ...createRandomKeys() }, { 'x-forwarded-for': from }];
    return (await app.inject({ method: 'POST', url: '/v1/auth/login', payload, headers, remoteAddress })).json().code;
  };
  // The client can write the left entry of the header itself, and the proxy appends the right one.
  // The left entries change, but the 30 failures must count for the network of the right ones.
  for (let i = 0; i < 30; i++) await guess(`${i}@mail.example`, `10.0.0.${i}, 2001:db8::${i + 1}`);
  expect(await guess(MAIL, '2001:db8:0:0:a:b:c:d')).toBe('locked');
  // This request doesn't come from the trusted proxy, so its header is ignored and its own address
  // counts, which lies in the locked network.
  expect(await guess(MAIL, '10.9.9.9', '2001:db8::ffff')).toBe('locked');
  // Differs from the locked addresses in the fourth group and still belongs to the same network.
  // The address in the next line differs in the third group, that is within the first 48 bits, and
  // isn't locked.
  expect(await guess(MAIL, '2001:db8:0:77::1')).toBe('locked');
  expect(await guess(MAIL, '2001:db8:1::1')).toBe('bad_login');
});

test.each([
  ['many clients', 22, 20, 429],
  ['two clients', 2, 14, 200],
])('%s can’t flood a mailbox, nor use up the e-mails for signing in', async (_, strangers, most, fromElsewhere) => {
  const server = await startTestServer();
  const { authKey } = await server.newAccount(MAIL);
  const reset = async (from?: string) => {
    advanceTime(MINUTE);
    return (await server.as(undefined, from).post('/auth/mail/code', { email: MAIL, purpose: 'reset' })).status;
  };
  const statuses = [];
  // A minute passes before each request, so what refuses one is the limit on the number of e-mails
  // and not the waiting time. With two clients, the last success has index 13, the seventh request
  // of the second client.
  for (let i = 0; i < 22; i++) statuses.push(await reset(`10.0.0.${i % strangers}`));
  expect(statuses.lastIndexOf(200)).toBe(most - 1);
  // After 20 e-mails to many clients, a further stranger is refused. After 14 to two clients, the
  // mailbox can still take one from elsewhere.
  expect(await reset('10.2.2.2')).toBe(fromElsewhere);
  // The requests of other clients must not use up the owner's e-mails. Otherwise the owner couldn't request a new
  // password for half a day.
  expect(await reset()).toBe(200);
  expect(await server.post('/auth/login', { email: MAIL, authKey })).toMatchObject({ codeRequired: true });
});

test('every step of a sign-in accepts the same codes, and only the last one marks them as used', async () => {
  const server = await startTestServer();
  const ida = await server.newAccount(MAIL);
  const { next } = await enableTwoFactorAuth(server, ida);
  const { deleteAt, days } = await server.as(ida).post('/account/delete', { authKey: ida.authKey });
  expect(Date.parse(deleteAt) - Date.now()).toBe(days * DAY);
  expect(await server.as(ida).get('/me')).toMatchObject({ status: 401, code: 'unauthorized' });

  const body = { email: MAIL, authKey: ida.authKey };
  // `Object.assign` changes `body` itself, so each step repeats all earlier answers, as a device
  // does. Without a device name, no step is answered from a remembered result.
  const step = (more: object) => server.post('/auth/login', Object.assign(body, more));
  expect(await step({})).toMatchObject({ codeRequired: true });
  expect(await step({ code: server.code(MAIL) })).toMatchObject({ totpRequired: true });
  const totp = next();
  expect(await step({ totp: wrong(totp) })).toMatchObject({ status: 403, code: 'totp_wrong' });
  expect(await step({ totp })).toMatchObject({ deleting: true, deleteAt });
  const session = await step({ restore: true });
  expect(session.restored).toBe(true);
  expect(readSentEmails(server.dataDir).at(-1)).toMatchObject({
    to: [MAIL],
    subject: expect.stringMatching(/new sign-in/),
  });

  // The device key makes the e-mail code unnecessary, so the request gets as far as the
  // authenticator's code, which the completed sign-in has used up.
  expect((await step({ deviceKey: session.deviceKey })).code).toBe('totp_used');
  expect(await step({ totp: next() })).toMatchObject({ token: expect.any(String) });
});

test('each recovery code works once, however it is typed, and wrong codes of the authenticator are limited', async () => {
  const server = await startTestServer();
  // Each of these letters takes two bytes in UTF-8 and six characters when percent-encoded. The
  // full address would need 600 characters for them, so the URI has to shorten it to stay within
  // the limit below.
  const ida = await server.newAccount(`${'я'.repeat(100)}@mail.example`);
  const device = server.as(ida);
  expect((await device.post('/account/2fa/enable', { code: '123456' })).code).toBe('totp_setup');
  const { uri, recovery, code, next } = await enableTwoFactorAuth(server, ida);
  expect(Buffer.byteLength(uri)).toBeLessThanOrEqual(213);
  expect((await device.post('/account/2fa/setup', ida)).code).toBe('totp_on');
  // The device repeats its request, as after a lost response. Only the same code returns the recovery codes again.
  const enable = async (code: string) => (await device.post('/account/2fa/enable', { code })).recovery;
  expect([await enable(code), await enable('123456')]).toEqual([recovery, undefined]);

  const signIn = (totp?: string) => server.post('/auth/login', { ...createSignInFields(ida), totp });
  // Capital letters and a space for the hyphen must not matter. The original spelling then fails,
  // because it is the same code and already used.
  expect(await signIn(recovery[0]?.toUpperCase().replace('-', ' '))).toHaveProperty('token');
  expect((await signIn(recovery[0])).code).toBe('totp_wrong');
  expect((await device.get('/account/security')).totp).toMatchObject({ on: true, recoveryLeft: 9 });

  // Wrong codes given while switching off also count for signing in, where even a valid code is
  // now refused until the waiting time is over.
  for (let i = 0; i < 9; i++) await device.post('/account/2fa/disable', { code: 'guess' });
  const refused = await signIn(next());
  expect(refused.code).toBe('too_soon');
  advanceTime(refused.retryAfter * 1000);
  expect((await device.post('/account/2fa/disable', { code: recovery[1] })).totp.on).toBe(false);
  expect(await signIn()).toHaveProperty('token');
});

test.each([
  [59, '287082'],
  [1111111109, '081804'],
  [1111111111, '050471'],
  [1234567890, '005924'],
  [2000000000, '279037'],
  [20000000000, '353130'],
])('the code of RFC 6238 at %i counts for half a minute around its own', (seconds, code) => {
  // Keeps the code and moves the clock. For 59 seconds, the code belongs to step 1. At 29, 59 and
  // 89 seconds the result is 1, the step of the code and not that of the clock. At 119 seconds,
  // the clock is in step 3 and the code no longer counts.
  const at = (offset: number) => findTotpTimeStep('GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ', code, (seconds + offset) * 1000);
  const step = Math.floor(seconds / 30);
  expect([at(-30), at(0), at(30), at(60)]).toEqual([step, step, step, null]);
});
