// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { replaceStoredAccount, signOutOnThisDevice } from '../client/account-record';
import { requestAppServer } from '../client/requests';
import { queueIdea, queueSupportMessage } from './messages';
import { waitUntilMessageSentOrFailed, sendOutboxMessages, listOutboxMessages, type MessagePayload } from './outbox';

vi.mock('../client/requests', () => ({ requestAppServer: vi.fn<() => Promise<unknown>>() }));

const asked = vi.mocked(requestAppServer);
const sent = (): MessagePayload[] => asked.mock.calls.map((call) => call[2] as MessagePayload);
const PICTURES = [{ data: 'abc', w: 1, h: 1 }];
const shelf = new Map<string, unknown>();

beforeEach(() => {
  vi.stubGlobal('QZ_SERVER_BASE', 'https://main.example');
  vi.spyOn(store, 'saveBig').mockImplementation(async (name, value) => Boolean(shelf.set(name, value)));
  vi.spyOn(store, 'loadBig').mockImplementation(async (name) => shelf.get(name) ?? null);
  vi.spyOn(store, 'clearBig').mockImplementation(async (name) => shelf.delete(name));
  asked.mockReset().mockResolvedValue({});
  store.clearAux('qz-outbox');
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test('messages written while others are being sent are sent in order, and a failed one keeps its place', async () => {
  const { promise: slow, resolve: answer } = withAnswer();
  asked.mockReturnValueOnce(slow).mockRejectedValueOnce(new Error('down'));
  const messages = [
    await queueSupportMessage('bug', 'one'),
    await queueSupportMessage('bug', 'two'),
    await queueIdea('title', 'three'),
  ];
  answer();
  expect(await Promise.all(messages.map(waitUntilMessageSentOrFailed))).toEqual([true, false, true]);
  expect(asked.mock.calls.map(([, path]) => path)).toEqual(['/support/tickets', '/support/tickets', '/voice/ideas']);
  expect(listOutboxMessages()).toMatchObject([{ payload: { text: 'two' }, tries: 1, status: 'error', error: 'down' }]);
  expect(await sendOutboxMessages()).toBe(1);
});

function withAnswer(): { promise: Promise<void>; resolve: () => void } {
  let resolve!: () => void;
  return { promise: new Promise((done) => (resolve = done)), resolve };
}

test.each([
  [{ status: 413 }, false],
  [{ status: 429 }, false],
  [{ status: 400, code: 'bad_image' }, false],
  [{ status: 403, code: 'too_soon' }, true],
])('after the error %j the next attempt includes the images: %s', async (refusal, kept) => {
  asked.mockRejectedValueOnce(Object.assign(new Error('no'), refusal));
  await waitUntilMessageSentOrFailed(await queueSupportMessage('bug', 'text', '', false, PICTURES));
  await sendOutboxMessages();
  const [, again] = sent();
  expect([again?.images, again?.text]).toEqual(
    kept ? [PICTURES, 'text'] : [undefined, 'text\n\n[фото не приложились]'],
  );
  expect([listOutboxMessages(), shelf.size]).toEqual([[], 0]);
});

test('a message that can’t be stored is sent immediately, or its error is reported', async () => {
  vi.spyOn(store, 'saveAux').mockReturnValue(false);
  expect(await waitUntilMessageSentOrFailed(await queueSupportMessage('bug', 'text', '', false, PICTURES))).toBe(true);
  expect(sent()).toMatchObject([{ images: PICTURES }]);
  asked.mockRejectedValueOnce(new Error('down'));
  await expect(queueSupportMessage('bug', 'text')).rejects.toThrow('down');
});

test('a follower tab stores messages but doesn’t send them', async () => {
  vi.spyOn(store, 'leads').mockReturnValue(false);
  expect([await waitUntilMessageSentOrFailed(await queueIdea('title', 'text')), sent()]).toEqual([false, []]);
});

const send = async (contact = ''): Promise<boolean> =>
  waitUntilMessageSentOrFailed(await queueSupportMessage('bug', 'text', contact));

function signIn(id: string): void {
  replaceStoredAccount({ token: id, user: { id, kind: 'account', mail: `${id}@mail.example` }, sync: {} });
}

test('a waiting message is visible only to its author, and is sent with their contact once the server is reachable', async () => {
  const names = (): unknown[] =>
    asked.mock.calls.map(([, , body, options]) => [(body as MessagePayload).contact, options]);
  asked.mockRejectedValue(new Error('down'));
  signIn('ida');
  expect([await send(), await send('@ida'), listOutboxMessages().length]).toEqual([false, false, 2]);
  signIn('max');
  expect([await send(), listOutboxMessages().length]).toEqual([false, 1]);
  signOutOnThisDevice();
  expect([await send(), listOutboxMessages().length]).toEqual([false, 1]);

  signIn('max');
  asked.mockReset().mockResolvedValue({});
  QZ.emit('server:conn', true);
  await vi.waitFor(() => expect(asked).toHaveBeenCalledTimes(4));
  const nobody = { token: '' };
  expect(names()).toEqual([
    ['ida@mail.example', nobody],
    ['@ida', nobody],
    [null, undefined],
    [undefined, nobody],
  ]);
});
