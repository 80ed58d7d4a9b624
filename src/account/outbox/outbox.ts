/**
 * A queue of messages to the project's support. They are stored on the device until the server has received them, and
 * need no account.
 */
import { getErrorMessage, createUniqueId } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { emit, on } from '../../foundation/bus';
import { store } from '../../foundation/store';
import { isRecord } from '../../foundation/type-guards';
import { hasServerAddress } from '../client/server-addresses';
import { type User, getSignedInUser } from '../client/account-record';
import { requestAppServer } from '../client/requests';
import type { ServerError } from '../server-error';

export interface Picture {
  /** A JPEG image as base64. */
  data: string;
  w: number;
  h: number;
}

export interface MessagePayload {
  topic?: string;
  title?: string;
  text: string;
  contact?: string | null;
  diagnostics?: object | null;
  images?: Picture[];
}

export interface OutboxMessage {
  /** Lets the server recognise a message that is sent twice. */
  id: string;
  kind: string;
  /** The account of the message's author, or null if nobody was signed in. Missing in messages from older versions. */
  by?: Pick<User, 'id' | 'mail'> | null;
  payload: MessagePayload;
  /**
   * Whether the message has pictures. They are stored in a record of their own, so that they take no space from the
   * diary.
   */
  pictured?: boolean;
  createdAt: number;
  tries: number;
  status: 'waiting' | 'error';
  error?: string;
}

const RECORD_NAME = 'qz-outbox';
const getPicturesRecordName = (id: string): string => `${RECORD_NAME}-${id}`;

let pendingFlush: Promise<number> | null = null;

/**
 * Returns the messages of all users, oldest first. Reads the storage each time, because another tab may have added or
 * sent one.
 */
function readAllMessages(): OutboxMessage[] {
  const stored = store.loadAux(RECORD_NAME);
  return Array.isArray(stored) ? stored.filter((one) => isRecord(one) && isRecord(one['payload'])) : [];
}

/** Returns the waiting messages of the current user, and those written without an account. */
export function listOutboxMessages(kind?: string): OutboxMessage[] {
  return readAllMessages().filter(
    (one) => (!one.by || one.by.id === getSignedInUser()?.id) && (!kind || one.kind === kind),
  );
}

/** Deletes a waiting message and its pictures. */
export function deleteOutboxMessage(id: string): void {
  const remaining = readAllMessages().filter((one) => one.id !== id);
  if (store.saveAux(RECORD_NAME, remaining)) void store.clearBig(getPicturesRecordName(id));
}

function removePictures(message: OutboxMessage): OutboxMessage {
  const text = `${message.payload.text}\n\n[${T('фото не приложились')}]`;
  return { ...message, pictured: false, payload: { ...message.payload, images: undefined, text } };
}

async function loadMessagePictures(message: OutboxMessage): Promise<OutboxMessage> {
  if (!message.pictured) return message;
  const images = await store.loadBig<Picture[]>(getPicturesRecordName(message.id));
  return images ? { ...message, payload: { ...message.payload, images } } : removePictures(message);
}

async function sendMessage(message: OutboxMessage): Promise<void> {
  const { id, kind, createdAt, payload, by } = message;
  const body = { clientId: id, createdAt: new Date(createdAt).toISOString(), ...payload };
  const path = kind === 'idea' ? '/voice/ideas' : '/support/tickets';
  // The message is sent for its author. If another user is signed in now, it is sent without a session, with the
  // author's email address as the contact.
  const isOwn = by === undefined || by?.id === getSignedInUser()?.id;
  const answer = isOwn
    ? await requestAppServer('POST', path, body)
    : await requestAppServer('POST', path, { ...body, contact: payload.contact || by?.mail }, { token: '' });
  deleteOutboxMessage(id);
  emit('server:sent', { message, answer });
}

/**
 * Stores the failure with the message. If the server may have refused the message because of its pictures, they are
 * removed, so that the next attempt sends only the text. The status 429 (too many requests) counts as such a refusal.
 */
function saveFailure(message: OutboxMessage, error: ServerError): void {
  const arePicturesRefused = error.status === 413 || error.status === 429 || error.code?.includes('image');
  const nextMessage =
    arePicturesRefused && (message.pictured || message.payload.images) ? removePictures(message) : message;
  const failed: OutboxMessage = {
    ...nextMessage,
    tries: message.tries + 1,
    status: 'error',
    error: getErrorMessage(error),
  };
  const list = readAllMessages().map((one) => (one.id === message.id ? failed : one));
  if (store.saveAux(RECORD_NAME, list) && nextMessage !== message)
    void store.clearBig(getPicturesRecordName(message.id));
}

/**
 * Tries to send each message once, including those added meanwhile. Only the leader tab sends messages, so that none is
 * sent twice. Returns how many were sent.
 */
async function sendAllMessages(): Promise<number> {
  const tried = new Set<string>();
  const next = (): OutboxMessage | undefined =>
    store.leads() ? readAllMessages().find(({ id }) => !tried.has(id)) : undefined;
  let sent = 0;
  for (let message = next(); message; message = next()) {
    tried.add(message.id);
    try {
      await sendMessage(await loadMessagePictures(message));
      sent++;
    } catch (error) {
      saveFailure(message, error as ServerError);
    }
  }
  return sent;
}

/**
 * Sends the waiting messages and returns how many were sent. Returns 0 at once if they are already being sent or if the
 * app has no server.
 */
export async function sendOutboxMessages(): Promise<number> {
  if (pendingFlush || !hasServerAddress() || readAllMessages().length === 0) return 0;
  return (pendingFlush = sendAllMessages().finally(() => (pendingFlush = null)));
}

/** Returns whether the message has been sent. If messages are being sent now, waits until that has ended. */
export async function waitUntilMessageSentOrFailed({ id }: OutboxMessage): Promise<boolean> {
  await pendingFlush;
  return !readAllMessages().some((one) => one.id === id);
}

/**
 * Stores a message and starts sending it. If there is no space to store it, it is sent directly, and a failure is
 * thrown.
 */
export async function queueOutboxMessage(kind: string, content: MessagePayload): Promise<OutboxMessage> {
  const { images = [], ...payload } = content;
  const hasPictures = images.length > 0;
  const who = getSignedInUser();
  const by = who && { id: who.id, mail: who.mail };
  const initialState = { createdAt: Date.now(), tries: 0, status: 'waiting' } as const;
  const message: OutboxMessage = { id: createUniqueId(), kind, by, payload, pictured: hasPictures, ...initialState };
  const arePicturesSaved = !hasPictures || (await store.saveBig(getPicturesRecordName(message.id), images));
  if (arePicturesSaved && store.saveAux(RECORD_NAME, [...readAllMessages(), message])) void sendOutboxMessages();
  else
    await sendMessage({ ...message, payload: content }).finally(() =>
      store.clearBig(getPicturesRecordName(message.id)),
    );
  return message;
}

on('server:conn', (answers) => {
  if (answers) void sendOutboxMessages();
});
on('aux:changed', (name) => {
  if (name === RECORD_NAME && readAllMessages().some(({ tries }) => tries === 0)) void sendOutboxMessages();
});
