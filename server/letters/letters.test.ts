import { existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import type { FastifyRequest } from 'fastify';
import { SMTPServer } from 'smtp-server';
import { expect, onTestFinished, test, vi } from 'vitest';
import { MINUTE } from '../../src/foundation/time/durations';
import { randomKeys } from '../../tests/accounts';
import { letters } from '../../tests/letters';
import { settingsOf } from '../../scripts/server-process';
import { later, testServer } from '../accounts/fixture';
import { openOffice } from '../accounts/office';
import { openDatabase } from '../database';
import { Tickets } from '../support/tickets';
import { intoFolder } from './carriers';

const MAIL = 'ida@mail.example';
const PICTURE = Buffer.from([0xff, 0xd8, 0xff, 1, 2, 3]).toString('base64');

/** A real mail server that wants a password, and the app's server sending through it. */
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
  const server = await testServer({ smtp: { url, from: 'app@jovimar.example' }, admins: ['boss@mail.example'] });
  return { server, mailbox, complaint };
}

test('a code goes by the mail server alone; a letter that fails is told as failed and spoils no earlier one', async () => {
  const { server, mailbox } = await withSmtp();
  const ask = () => server.post('/auth/mail/code', { email: MAIL, purpose: 'register' });
  mailbox.down = true;
  expect((await ask()).code).toBe('mail_failed');
  mailbox.down = false;
  expect((await ask()).status).toBe(200);
  later(MINUTE);
  mailbox.down = true;
  expect((await ask()).code).toBe('mail_failed');

  expect(mailbox.got).toEqual([{ to: [MAIL], raw: expect.stringContaining('From: Jovimar <app@jovimar.example>') }]);
  const code = /^\d{6}(?=\r$)/m.exec(mailbox.got[0]?.raw ?? '')?.[0];
  expect(await server.post('/auth/register', { email: MAIL, code, ...randomKeys() })).toHaveProperty('token');
  expect(existsSync(join(server.dataDir, 'letters'))).toBe(false);
});

test('a letter that is still on its way, and then fails, brings no guesses at a code', async () => {
  const { server, mailbox } = await withSmtp();
  let answer: (() => void) | undefined;
  Object.assign(mailbox, { down: true, slow: new Promise<void>((go) => (answer = go)) });
  const ask = () => server.post('/auth/mail/code', { email: MAIL, purpose: 'register' });
  const first = ask();
  await expect.poll(() => mailbox.asked).toBe(1);
  const guess = await server.post('/auth/register', { email: MAIL, code: '000000', ...randomKeys() });
  const second = await ask();
  answer?.();
  expect([guess.code, second.code, (await first).code]).toEqual(['expired', 'too_soon', 'mail_failed']);
});

test('a message to the support waits for the mail server, and arrives once, with its picture; a book is cut', async () => {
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

test('a flood of messages costs no pictures, and a text can’t steer the owner’s terminal', async () => {
  const server = await testServer();
  const send = (clientId: string, data = PICTURE) =>
    server.post('/support/tickets', { clientId, text: 'Hello\u001b[2J', images: [{ data }] });
  expect((await send('no picture', 'PHN2Zz4=')).code).toBe('bad_image');
  for (let i = 0; i < 10; i++) await send(`m${i}`);
  expect(await send('one more')).toMatchObject({ status: 403, code: 'too_soon' });
  await server.app.close();
  expect(letters(server.dataDir).map((letter) => letter.text.endsWith('Hello [2J\n'))).toEqual(Array(10).fill(true));
});

test('letters that strangers have written neither fill the disk nor the console', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'jovimar-letters-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const printed = vi.spyOn(console, 'log').mockImplementation(() => {});
  onTestFinished(() => printed.mockRestore());
  const carry = intoFolder(folder, true, 100_000);
  const letter = { to: ['a@mail.example'], text: 'x'.repeat(30_000), pictures: [Buffer.alloc(10_000)] };
  for (const subject of ['1', '2', '3', '4']) await carry({ ...letter, subject });
  const left = readdirSync(folder).map((name) => /(\d-1|\d)\.\w+$/.exec(name)?.[0]);
  expect(left).toEqual(['3-1.jpg', '3.txt', '4-1.jpg', '4.txt']);
  expect(Math.max(...printed.mock.calls.map(([text]) => String(text).length))).toBeLessThan(2000);
});

test('all messages to the support together have a ceiling: the oldest go, but none that nobody has got yet', async () => {
  const { dataDir } = await testServer();
  const db = openDatabase(':memory:');
  const office = openOffice(db, { ...settingsOf(dataDir), secretKey: 'x'.repeat(32) });
  const went = vi.spyOn(office.post, 'toAdmins').mockResolvedValue(true);
  const tickets = new Tickets(office, 1000);
  const send = async (clientId: string) => {
    tickets.receive({ ip: '', headers: {}, body: { clientId, text: clientId.repeat(200) } } as FastifyRequest, 'bug');
    await tickets.settled();
    return db.prepare('SELECT substr(text, -1) FROM tickets ORDER BY rowid').pluck().all().join('');
  };
  // Two bytes each.
  for (const clientId of 'абвг') await send(clientId);
  expect(await send('д')).toBe('вгд');
  went.mockResolvedValue(false);
  for (const clientId of 'еёж') await send(clientId);
  await expect(send('з')).rejects.toMatchObject({ code: 'no_space' });
  db.close();
});

test('a letter goes to one plain address or not at all', async () => {
  const server = await testServer();
  for (const email of ['ida', 'a@b', 'a@b.c, thief@b.c', 'a@b.c\nBcc: thief@b.c', '"a@b.c"<thief@b.c>']) {
    expect((await server.post('/auth/mail/code', { email, purpose: 'register' })).code).toBe('bad_contact');
  }
});
