// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { net } from '../../foundation/net';
import { QZ } from '../../foundation/qz';
import { replaceStoredAccount } from '../client/account-record';
import { encodeBase64Url, decodeBase64Url } from '../encryption/cipher';
import { derivePasswordKeys, generateDataKey, encryptDataKey } from '../encryption/password';
import { server } from '../server';
import { createErrorWithCode } from '../server-error';

const MAIL = 'ida@mail.example';
const PASSWORD = 'long enough';
const SALT = { salt: 'A'.repeat(22), iter: 100_000 };
const user = { id: 'ida', kind: 'account', mail: MAIL };
const key = generateDataKey();
const { data: passwordKey } = await derivePasswordKeys(PASSWORD, SALT.salt, SALT.iter);
const SESSION = { token: 'new', user, keyPw: await encryptDataKey(passwordKey, decodeBase64Url(key)) };

let answers: Record<string, unknown>;
let sent: { path: string; as?: string; body: Record<string, unknown> }[];
const last = (path: string) => sent.findLast((one) => one.path === path);
const signIn = (): void => replaceStoredAccount({ token: 'old', user, key, sync: { rev: 7 } });

vi.stubGlobal('QZ_SERVER_BASE', 'https://server.example');
vi.spyOn(net, 'requestJson').mockImplementation(async (_, url = '', headers = {}, body = '') => {
  const path = new URL(url).pathname.slice('/v1'.length);
  sent.push({ path, as: headers['Authorization'], body: JSON.parse(body || '{}') });
  if (answers[path] instanceof Error) throw answers[path];
  return answers[path] ?? {};
});

beforeEach(() => {
  localStorage.clear();
  server.signOut();
  answers = { '/auth/prelogin': SALT, '/auth/login': SESSION, '/auth/oauth/begin': { flow: 'f/1', secret: 's' } };
  sent = [];
});
afterEach(() => vi.useRealTimers());

test('a trusted device is recognised after a sign-out, for the same e-mail address only', async () => {
  answers['/auth/login'] = { ...SESSION, deviceKey: 'trusted' };
  await server.login(MAIL, PASSWORD, '123456');
  expect(server.account().key).toBe(key);
  for (const [name, deviceKey] of [
    [' IDA@mail.example ', 'trusted'],
    ['max@mail.example', undefined],
  ] as const) {
    server.signOut();
    await server.login(name, PASSWORD);
    expect(last('/auth/login')?.body['deviceKey']).toBe(deviceKey);
  }
  expect(JSON.stringify([sent, { ...localStorage }])).not.toContain(PASSWORD);
});

test('a device stays trusted after the e-mail address was changed on another one', async () => {
  const [mail, deviceKey] = ['new@mail.example', 'trusted'];
  answers['/auth/login'] = { ...SESSION, deviceKey };
  await server.login(MAIL, PASSWORD, '123456');
  answers['/me'] = { user: { ...user, mail } };
  await server.me();
  await server.login(mail, PASSWORD);
  expect(last('/auth/login')?.body).toMatchObject({ email: mail, deviceKey });
});

test('an account of the oldest kind signs in by its login name, and its password key is its data key', async () => {
  answers['/auth/login'] = { token: 'new', user };
  await server.login('@ida', PASSWORD);
  expect([last('/auth/login')?.body['login'], server.account().key]).toEqual(['@ida', encodeBase64Url(passwordKey)]);
});

test.each([{}, { token: 'new' }, { ...SESSION, keyPw: 'A'.repeat(80) }, { ...SESSION, codeRequired: true }])(
  'a sign-in with the response %j leaves the session unchanged',
  async (answer) => {
    signIn();
    answers['/auth/login'] = answer;
    const outcome = await server.login(MAIL, PASSWORD).catch(() => null);
    expect([outcome?.token, server.account().token]).toEqual([undefined, 'old']);
  },
);

test.each([
  [SESSION, { rev: 7 }],
  [{ ...SESSION, user: { ...user, id: 'max' } }, {}],
  [{ token: 'new', user }, {}],
])(
  'a new sign-in ends the old session, and keeps the sync state only for the same account and data key',
  async (answer, sync) => {
    signIn();
    answers['/auth/login'] = answer;
    await server.login(MAIL, PASSWORD);
    expect([server.account().sync, last('/auth/signout')?.as]).toEqual([sync, 'Bearer old']);
  },
);

test.each([
  [user.id, { rev: 7 }],
  ['max', {}],
])('the sync state is kept after a sign-out for the same account only (the next one is %s)', async (id, sync) => {
  signIn();
  // The second call finds no session, and must not delete the stored sync state.
  server.signOut();
  server.signOut();
  expect(server.account().sync).toEqual({});
  answers['/auth/login'] = { ...SESSION, user: { ...user, id } };
  await server.login(MAIL, PASSWORD);
  expect(server.account()).toMatchObject({ token: 'new', sync });
  expect(server.account().former).toBeUndefined();
});

test.each([{ e2e: true }, { e2e: false }])(
  'a password reset without the data key (%j) deletes the account’s copy only if told to',
  async (kept) => {
    Object.assign(answers, { '/auth/reset/key': kept, '/auth/reset': SESSION });
    expect(await server.resetPassword(MAIL, '123456', PASSWORD)).toEqual({ e2eLoss: true });
    expect(last('/auth/reset')).toBeUndefined();
    await server.resetPassword(MAIL, '123456', PASSWORD, null, { dropCopy: true });
    expect(server.account().key).toHaveLength(43);
    expect(JSON.stringify(sent)).not.toContain(server.account().key);
  },
);

test.each([true, false])(
  'a change of the e-mail address sends the data key unless end-to-end encryption is on (%s)',
  async (e2e) => {
    signIn();
    answers['/account/security'] = { e2e };
    await server.changeMail('new@mail.example', '123456', PASSWORD);
    expect(JSON.stringify(sent).includes(key)).toBe(!e2e);
  },
);

test('a sign-out without a response from the server still signs out, and reports the failure', async () => {
  signIn();
  answers['/auth/signout'] = new Error('silent');
  expect([await server.logout(true), server.signedIn()]).toEqual([false, false]);
});

test('a change whose response was lost is recognised as made, and a repeated registration sends the same data', async () => {
  signIn();
  const silent = new Error('silent');
  Object.assign(answers, { '/auth/password': silent, '/account/mail': silent, '/auth/register': silent });
  const next = 'another one';
  await expect(server.changePassword(PASSWORD, next)).rejects.toMatchObject({ cause: silent });
  answers['/auth/prelogin'] = { ...SALT, salt: last('/auth/password')?.body['newSalt'] };
  await server.changePassword(PASSWORD, next);
  expect(sent.filter(({ path }) => path === '/auth/password')).toHaveLength(1);

  // The browser has repeated the request after the response was lost.
  answers['/auth/password'] = createErrorWithCode('bad_password', 'Wrong password', { status: 403 });
  await expect(server.changePassword('wrong', next)).rejects.toMatchObject({ code: 'bad_password' });
  Object.defineProperty(answers, '/auth/prelogin', {
    get: () => ({ ...SALT, salt: last('/auth/password')?.body['newSalt'] }),
  });
  await server.changePassword(next, 'a third one');

  answers['/me'] = { user: { ...user, mail: 'new@mail.example' } };
  await server.changeMail('New@mail.example', '123456', PASSWORD);
  expect(server.user()?.mail).toBe('new@mail.example');
  await expect(server.changeMail('third@mail.example', '123456', PASSWORD)).rejects.toMatchObject({ cause: silent });

  for (const password of [PASSWORD, PASSWORD, next]) {
    await expect(server.register(MAIL, password, '123456')).rejects.toMatchObject({ cause: silent });
  }
  const [first, again, other] = sent.flatMap(({ path, body }) => (path === '/auth/register' ? [body] : []));
  expect(again).toEqual(first);
  expect(other?.['dataKey']).not.toBe(first?.['dataKey']);
});

test('an OAuth sign-in to an end-to-end encrypted account waits for the password, and cancelling ends its session', async () => {
  answers['/auth/oauth/finish'] = { ...SESSION, e2e: true };
  await server.oauthBegin('google');
  expect(await server.oauthFinish('1234 5678')).toEqual({ passwordRequired: true, mail: MAIL });
  expect(last('/auth/oauth/finish')?.body['code']).toBe('12345678');
  await expect(server.oauthUnlock('wrong')).rejects.toMatchObject({ code: 'bad_password' });
  const unlocking = server.oauthUnlock(PASSWORD);
  await server.oauthCancel();
  await expect(unlocking).rejects.toMatchObject({ code: 'expired' });
  expect([server.signedIn(), last('/auth/signout')?.as]).toEqual([false, 'Bearer new']);
});

test('an OAuth link is accepted only with eight digits, for the current flow and for 15 minutes', async () => {
  vi.useFakeTimers();
  await server.oauthBegin('google');
  const oauthSheet = vi.fn<() => never>();
  QZ.forms = { oauthSheet };
  const links = [
    'flow=f%2F1&code=1234567',
    'flow=other&code=12345678',
    'flow=%&code=12345678',
    'flow=f%2F1&code=12345678',
  ];
  const taken = () => links.map((query) => server.oauthLink(`jovimar://oauth?${query}`));
  expect(taken()).toEqual([false, false, false, true]);
  expect(oauthSheet.mock.calls).toEqual([['google', { resumeCode: '12345678' }]]);
  vi.advanceTimersByTime(15 * 60_000);
  expect(taken()).not.toContain(true);
});

const shown = () =>
  server
    .newSignIns()
    .map(({ id }) => id)
    .join('');

test('at most three new sign-ins are shown at a time, and a confirmed one is never shown again', async () => {
  answers['/me'] = { recent: [null, ...[...'abcde'].map((id) => ({ id }))] };
  signIn();
  await server.checkSignIns(true);
  server.signInSeen('b');
  await server.checkSignIns();
  expect(shown()).toBe('ac');
  server.signOut();
  signIn();
  expect(shown()).toBe('');
  await server.checkSignIns(true);
  expect(shown()).toBe('acd');
});

test('an invalid name or link of a Telegram bot is refused', async () => {
  signIn();
  answers['/account/telegram'] = { available: true, bot: '../evil' };
  expect(await server.telegram()).toEqual({ available: false, linked: false });
  const url = `https://t.me/some_bot?start=L${'a'.repeat(32)}`;
  for (const offered of [url, url.slice(0, -1), `${url}&x`, url.replace('t.me', 'tame')]) {
    answers['/account/telegram/link'] = { url: offered };
    expect(
      await server.telegramLink(PASSWORD).then(
        () => true,
        () => false,
      ),
    ).toBe(offered === url);
  }
});
