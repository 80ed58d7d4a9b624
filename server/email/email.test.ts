import { existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import type { FastifyRequest } from 'fastify';
import { SMTPServer } from 'smtp-server';
import { expect, onTestFinished, test, vi } from 'vitest';
import { HOUR, MINUTE } from '../../src/foundation/time/durations';
import { createRandomKeys } from '../../tests/test-accounts';
import { readSentEmails } from '../../tests/sent-emails';
import { createTestSettings } from '../../scripts/server-process';
import {
  readDatabaseFiles,
  advanceTime,
  createSignInFields,
  type TestServer,
  startTestServer,
} from '../accounts/fixture';
import { createAccountServices } from '../accounts/services';
import { openDatabase } from '../database';
import { SupportTicketOutbox } from '../support/support-tickets';
import { createFolderTransport } from './transports';

const MAIL = 'ida@mail.example';
const PICTURE = Buffer.from([0xff, 0xd8, 0xff, 1, 2, 3]).toString('base64');

/**
 * Starts a local SMTP server that requires a password, and an app server that sends its e-mails through it. `mailbox`
 * contains the received e-mails and can make the SMTP server slow or refuse e-mails.
 */
async function withSmtp() {
  const mailbox = { down: false, slow: Promise.resolve(), asked: 0, got: [] as { to: string[]; raw: string }[] };
  const smtp = new SMTPServer({
    disabledCommands: ['STARTTLS'],
    disableReverseLookup: true,
    allowInsecureAuth: true,
    onAuth: ({ password }, _, done) => (password === 'p@ss' ? done(null, { user: 'app' }) : done(new Error('No'))),
    onRcptTo(_to, _, done) {
      mailbox.asked++;
      void mailbox.slow.then(() => done(mailbox.down ? new Error('Try later') : undefined));
    },
    onData(stream, { envelope }, done) {
      void text(stream).then((raw) => {
        mailbox.got.push({ to: envelope.rcptTo.map(({ address }) => address), raw });
        done();
      });
    },
  });
  await new Promise<void>((listening) => smtp.listen(0, '127.0.0.1', listening));
  onTestFinished(() => new Promise<void>((closed) => smtp.close(closed)));
  const complaint = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => complaint.mockRestore());
  const url = `smtp://app:p%40ss@127.0.0.1:${(smtp.server.address() as AddressInfo).port}`;
  const settings = { smtp: { url, from: 'app@jovimar.example' }, admins: ['boss@mail.example'] };
  return { server: await startTestServer(settings), settings, mailbox, complaint };
}

test('a code is sent through the mail server only; a failed e-mail is reported and leaves the previous code valid', async () => {
  const { server, mailbox } = await withSmtp();
  const ask = () => server.post('/auth/mail/code', { email: MAIL, purpose: 'register' });
  mailbox.down = true;
  expect((await ask()).code).toBe('mail_failed');
  mailbox.down = false;
  expect((await ask()).status).toBe(200);
  advanceTime(MINUTE);
  mailbox.down = true;
  expect((await ask()).code).toBe('mail_failed');

  expect(mailbox.got).toEqual([{ to: [MAIL], raw: expect.stringContaining('From: Jovimar <app@jovimar.example>') }]);
  const code = /^\d{6}(?=\r$)/m.exec(mailbox.got[0]?.raw ?? '')?.[0];
  expect(await server.post('/auth/register', { email: MAIL, code, ...createRandomKeys() })).toHaveProperty('token');
  expect(existsSync(join(server.dataDir, 'letters'))).toBe(false);
});

test('a code can’t be guessed while its e-mail is being sent, nor after that has failed', async () => {
  const { server, mailbox } = await withSmtp();
  let answer: (() => void) | undefined;
  Object.assign(mailbox, { down: true, slow: new Promise<void>((go) => (answer = go)) });
  const ask = () => server.post('/auth/mail/code', { email: MAIL, purpose: 'register' });
  const first = ask();
  await expect.poll(() => mailbox.asked).toBe(1);
  const guess = await server.post('/auth/register', { email: MAIL, code: '000000', ...createRandomKeys() });
  const second = await ask();
  answer?.();
  expect([guess.code, second.code, (await first).code]).toEqual(['expired', 'too_soon', 'mail_failed']);
});

test('a support message waits for the mail server, and arrives once, with its picture; a very long one is shortened', async () => {
  const { server, mailbox, complaint } = await withSmtp();
  const first = { clientId: 'a', topic: 'bug', text: 'It broke', contact: '@ida', images: [{ data: PICTURE }] };
  mailbox.down = true;
  expect((await server.post('/support/tickets', first)).status).toBe(200);
  await expect.poll(() => complaint).toHaveBeenCalled();
  mailbox.down = false;
  await server.post('/support/tickets', first);
  await server.post('/voice/ideas', { clientId: 'b', title: 'Owls', text: `${'More owls\n'.repeat(20_000)}The end` });
  await server.app.close();
  expect(mailbox.got).toEqual([
    { to: ['boss@mail.example'], raw: expect.stringMatching(/support: idea(?![^]*The end)[^]*More owls/) },
    { to: ['boss@mail.example'], raw: expect.stringMatching(`Contact: @ida[^]*It broke[^]*${PICTURE}`) },
  ]);
});

test('too many support messages cost the device no pictures, and a text can’t control the owner’s terminal', async () => {
  const server = await startTestServer();
  const send = (clientId: string, data = PICTURE) =>
    server.post('/support/tickets', { clientId, text: 'Hello\u001b[2J', images: [{ data }] });
  expect((await send('no picture', 'PHN2Zz4=')).code).toBe('bad_image');
  for (let i = 0; i < 20; i++) await send(`m${i}`);
  expect(await send('one more')).toMatchObject({ status: 403, code: 'too_soon' });
  await server.app.close();
  expect(readSentEmails(server.dataDir).map((letter) => letter.text.endsWith('Hello [2J\n'))).toEqual(
    Array(20).fill(true),
  );
});

test('e-mails that anybody can cause fill neither the disk nor the console', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'jovimar-letters-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const printed = vi.spyOn(console, 'log').mockImplementation(() => {});
  onTestFinished(() => printed.mockRestore());
  const carry = createFolderTransport(folder, true, 100_000);
  const letter = { to: ['a@mail.example'], text: 'x'.repeat(30_000), pictures: [Buffer.alloc(10_000)] };
  for (const subject of ['1', '2', '3', '4']) await carry({ ...letter, subject });
  const left = readdirSync(folder).map((name) => /(\d-1|\d)\.\w+$/.exec(name)?.[0]);
  expect(left).toEqual(['3-1.jpg', '3.txt', '4-1.jpg', '4.txt']);
  expect(Math.max(...printed.mock.calls.map(([text]) => String(text).length))).toBeLessThan(2000);
});

test('all support messages together have a size limit: the oldest are deleted, but none that wasn’t sent yet', async () => {
  const { dataDir } = await startTestServer();
  const db = openDatabase(':memory:');
  const office = createAccountServices(db, { ...createTestSettings(dataDir), secretKey: 'x'.repeat(32) });
  const went = vi.spyOn(office.mailer, 'sendToAdmins').mockResolvedValue(true);
  const tickets = new SupportTicketOutbox(office, 1000);
  const send = async (clientId: string) => {
    tickets.receive({ ip: '', headers: {}, body: { clientId, text: clientId.repeat(200) } } as FastifyRequest, 'bug');
    await tickets.waitUntilSent();
    return db.prepare('SELECT substr(text, -1) FROM tickets ORDER BY rowid').pluck().all().join('');
  };
  // Each of these letters takes two bytes, and the size limit counts bytes.
  for (const clientId of 'абвг') await send(clientId);
  expect(await send('д')).toBe('вгд');
  went.mockResolvedValue(false);
  for (const clientId of 'еёж') await send(clientId);
  await expect(send('з')).rejects.toMatchObject({ code: 'no_space' });
  db.close();
});

test('an e-mail is sent to one plain address or not at all', async () => {
  const server = await startTestServer();
  for (const email of ['ida', 'a@b', 'a@b.c, thief@b.c', 'a@b.c\nBcc: thief@b.c', '"a@b.c"<thief@b.c>']) {
    expect((await server.post('/auth/mail/code', { email, purpose: 'register' })).code).toBe('bad_contact');
  }
});

/** Returns the times of all sign-ins about which a mailbox received a security notice. */
function toldSignIns({ dataDir }: TestServer, mail: string): string[] {
  const told = readSentEmails(dataDir).filter(
    ({ to, subject }) => to.includes(mail) && subject.startsWith('A new sign-in'),
  );
  return told.flatMap(({ text }) => text.match(/\d\d:\d\d UTC/g) ?? []);
}

test('a user who signs in without end leaves e-mails for others, and every sign-in is reported to its owner', async () => {
  const server = await startTestServer();
  const [friend, ida] = [await server.newAccount(), await server.newAccount()];
  for (let i = 0; i < 240; i++) {
    advanceTime(3 * MINUTE);
    expect(await server.post('/auth/login', createSignInFields(friend))).toHaveProperty('token');
  }
  expect(readSentEmails(server.dataDir).length).toBeLessThan(50);
  await server.post('/auth/login', createSignInFields(ida));
  expect(toldSignIns(server, ida.user.mail)).toHaveLength(1);
  advanceTime(HOUR);
  await server.post('/auth/login', createSignInFields(friend));
  expect(toldSignIns(server, friend.user.mail)).toHaveLength(241);
});

test('clients at many addresses that request codes at once leave some e-mails for a new client, and more for an account’s owner', async () => {
  const server = await startTestServer({ maxEmailsPerDay: 100 });
  const { user, authKey } = await server.newAccount();
  const ask = async (from: string, email: string) =>
    (await server.as(undefined, from).post('/auth/mail/code', { email, purpose: 'register' })).status;
  const asked = Array.from({ length: 200 }, (_, i) => ask(`10.0.${i % 8}.1`, `${i}@mail.example`));
  const went = (await Promise.all(asked)).filter((status) => status === 200).length;
  expect(went).toBeGreaterThan(50);
  expect(went).toBeLessThan(80);
  expect(await ask('10.1.1.1', MAIL)).toBe(200);
  expect(await server.post('/auth/login', { email: user.mail, authKey })).toMatchObject({ codeRequired: true });
});

test('one address can send only a few e-mails at once, and those to missing mailboxes count, too', async () => {
  const { settings, mailbox } = await withSmtp();
  const server = await startTestServer({ ...settings, maxEmailsPerDay: 100 });
  const ask = async (from: string, email: string) =>
    (await server.as(undefined, from).post('/auth/mail/code', { email, purpose: 'register' })).code;
  let answer: (() => void) | undefined;
  Object.assign(mailbox, { down: true, slow: new Promise<void>((go) => (answer = go)) });
  const stranger = Array.from({ length: 40 }, (_, i) => ask('10.0.0.1', `${i}@mail.example`));
  await expect.poll(() => mailbox.asked).toBe(5);
  const guest = ask('10.0.0.2', MAIL);
  await expect.poll(() => mailbox.asked).toBe(6);
  answer?.();
  expect(new Set(await Promise.all([guest, ...stranger]))).toEqual(new Set(['mail_failed', 'too_soon']));
  mailbox.down = false;
  expect(await ask('10.0.0.1', MAIL)).toBe('too_soon');
  expect(await ask('10.0.0.2', MAIL)).toBeUndefined();
});

test('an owner is informed of what happened while the mail server was down, also after a restart', async () => {
  const { server, settings, mailbox, complaint } = await withSmtp();
  await server.post('/auth/mail/code', { email: MAIL, purpose: 'register' });
  const code = /^\d{6}(?=\r$)/m.exec(mailbox.got[0]?.raw ?? '')?.[0];
  const keys = createRandomKeys();
  const ida = await server.post('/auth/register', { email: MAIL, code, ...keys });
  mailbox.down = true;
  const signIn = () => server.post('/auth/login', { email: MAIL, authKey: keys.authKey, deviceKey: ida.deviceKey });
  for (const expected of [1, 2]) {
    await signIn();
    await expect.poll(() => complaint).toHaveBeenCalledTimes(expected);
  }
  await server.app.close();
  mailbox.down = false;
  await startTestServer({ ...settings, dataDir: server.dataDir });
  await expect.poll(() => mailbox.got.length).toBe(2);
  expect(mailbox.got[1]).toEqual({ to: [MAIL], raw: expect.stringMatching(/new sign-in(?:[^]* UTC){2}/) });
});

test('all spellings of a domain share the e-mail limit of a mailbox, and similar domains don’t', async () => {
  const { server, mailbox } = await withSmtp();
  const ask = async (domain: string) =>
    (await server.post('/auth/mail/code', { email: `ida@${domain}`, purpose: 'register' })).code;
  const spellings = [
    'mail.köln.example',
    'Mail.KÖLN.example.',
    'mail.xn--kln-sna.example',
    'mail。köln.example',
    'ｍａｉｌ.köln.example',
    'mail.ko\u0308ln.example',
    'mail.köln\ufe0f.example',
  ];
  for (const spelling of spellings) expect(await ask(spelling)).toBeUndefined();
  expect(new Set(mailbox.got.map(({ to }) => String(to)))).toEqual(new Set(['ida@mail.köln.example']));
  expect(mailbox.got).toHaveLength(spellings.length);
  expect(await ask('mail.kö\ufe0fln.example')).toBe('too_soon');
  expect([await ask('mail.koln.example'), await ask('mail.köln.example/a')]).toEqual([undefined, 'mail_failed']);
});

test('after a restart, wrong codes and sent e-mails still count, an address with a plus is the same mailbox, and the database names nobody', async () => {
  let server = await startTestServer();
  const restart = async () => {
    await server.app.close();
    server = await startTestServer({ dataDir: server.dataDir });
  };
  const ida = await server.newAccount('ida+diary@mail.example');
  const guess = async (code: string) => (await server.post('/auth/reset/key', { email: ida.user.mail, code })).code;
  const signIn = async (authKey: string) =>
    (await server.post('/auth/login', { email: 'nobody@mail.example', authKey })).code;
  await server.post('/auth/mail/code', { email: ida.user.mail, purpose: 'reset' });
  for (let i = 0; i < 5; i++) await guess('no');
  for (let i = 0; i < 10; i++) await signIn(createRandomKeys().authKey);
  for (let i = 0; i < 7; i++) {
    advanceTime(MINUTE / 10);
    await server.post('/auth/mail/code', { email: `bob+${i}@mail.example`, purpose: 'register' });
  }
  await restart();
  expect(await guess(server.code(ida.user.mail))).toBe('too_many_attempts');
  expect(await signIn(ida.authKey)).toBe('locked');
  expect((await server.post('/auth/mail/code', { email: 'bob@mail.example', purpose: 'register' })).code).toBe(
    'too_soon',
  );
  expect(['nobody@mail', '127.0.0.1 '].filter((name) => readDatabaseFiles(server).includes(name))).toEqual([]);

  // When a wrong clock is set back, a lockout must not last until the clock has caught up again.
  advanceTime(-5 * HOUR);
  await restart();
  expect(await signIn(ida.authKey)).toBe('bad_login');
});
