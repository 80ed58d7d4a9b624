// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { net } from '../../foundation/net';
import { store } from '../../foundation/store';
import { sleep } from '../../foundation/time/waiting';
import { replaceStoredAccount, isUserSignedIn } from '../client/account-record';
import { requestAppServer } from '../client/requests';
import { listenForBackupRevisions } from './backup-event-stream';

const heard: number[] = [];
/** Each request for events, as its time in seconds and the last known revision that it sends ("68 since=7"). */
const asked: string[] = [];
let line: ReadableStreamDefaultController<Uint8Array>;
let status = 200;
let stop: () => void;

async function answer(address: string, { signal }: { signal: AbortSignal }): Promise<object> {
  asked.push(`${Date.now() / 1000} ${address.split('?')[1]}`);
  const body = new ReadableStream<Uint8Array>({ start: (opened) => void (line = opened) });
  signal.addEventListener('abort', () => line.error(new Error('aborted')));
  return { status, ok: status === 200, body };
}

const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  vi.stubGlobal('QZ_SERVER_BASE', 'https://main.example').stubGlobal('fetch', answer);
  replaceStoredAccount({ token: 'first', user: { id: 'ida', kind: 'account' }, key: 'key', sync: {} });
  heard.length = asked.length = 0;
  status = 200;
  stop = listenForBackupRevisions(({ rev }) => heard.push(rev));
});
afterEach(() => {
  stop();
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test('events are parsed however they are split, and a silent connection is reopened from the last revision received', async () => {
  const events = [
    ': ping',
    'event: backup\r\ndata: {"rev":7,\r\ndata: "at":null,"size":1}\r',
    'event: backup\ndata: {"rev":-1,"at":1,"size":1}',
    'event: backup\ndata: {"rev":8.5,"at":1,"size":1}',
    'event: backup\ndata: {',
    'event: other\ndata: {"rev":9,"at":1,"size":1}',
  ];
  for (const byte of new TextEncoder().encode(`${events.join('\n\n')}\n\n`)) line.enqueue(Uint8Array.of(byte));
  await pass(70);
  expect([heard, asked]).toEqual([[7], ['0 since=0', '68 since=7']]);
});

test('a server that returns errors is asked less and less often, and a 401 response signs the device out', async () => {
  status = 503;
  line.close();
  await pass(110);
  expect(asked.map((one) => Number.parseInt(one))).toEqual([0, 3, 9, 21, 45, 75, 105]);
  status = 401;
  await pass(200);
  expect([isUserSignedIn(), asked.length]).toEqual([false, 8]);
});

test('a 401 response doesn’t sign the device out while the user does so, in this tab or in another one', async () => {
  vi.spyOn(net, 'requestJson').mockReturnValue(sleep(8000).then(() => Promise.reject(new Error('timeout'))));
  const signOut = requestAppServer('POST', '/auth/signout', null, { endsSession: true }).catch(() => 'failed');
  status = 401;
  line.close();
  await pass(8);
  const leads = vi.spyOn(store, 'leads').mockReturnValue(false);
  await pass(20);
  expect([await signOut, isUserSignedIn(), asked.length]).toEqual(['failed', true, 4]);
  leads.mockReturnValue(true);
  await pass(30);
  expect(isUserSignedIn()).toBe(false);
});

test('clients reconnect at random times after a restart of the server', async () => {
  for (const chance of [0.1, 0.9]) {
    vi.mocked(Math.random).mockReturnValue(chance);
    line.close();
    await pass(10);
  }
  expect(asked.map((one) => Number.parseFloat(one))).toEqual([0, 0.6, 15.4]);
});
