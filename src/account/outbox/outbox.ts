/**
 * A queue of messages to the project's support. They are stored on the device until the server has received them, and
 * need no account.
 */
import { errorMessage, uid } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { isRecord } from '../../foundation/type-guards';
import { enabled } from '../client/server-addresses';
import { type User, user } from '../client/account-record';
import { request } from '../client/requests';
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
  /** Whether the message has pictures. They are stored as a big record, so that they take no space from the diary. */
  pictured?: boolean;
  createdAt: number;
  tries: number;
  status: 'waiting' | 'error';
  error?: string;
}

const FILE = 'qz-outbox';
const picturesOf = (id: string): string => `${FILE}-${id}`;

let flushing: Promise<number> | null = null;

/**
 * Returns the messages of all users, oldest first. Reads the storage each time, because another tab may have added or
 * sent one.
 */
function everybodys(): OutboxMessage[] {
  const stored = store.loadAux(FILE);
  return Array.isArray(stored) ? stored.filter((one) => isRecord(one) && isRecord(one['payload'])) : [];
}

/** Returns the waiting messages of the current user, and those written without an account. */
export function outbox(kind?: string): OutboxMessage[] {
  return everybodys().filter((one) => (!one.by || one.by.id === user()?.id) && (!kind || one.kind === kind));
}

/** Deletes a waiting message. */
export function drop(id: string): void {
  const remaining = everybodys().filter((one) => one.id !== id);
  if (store.saveAux(FILE, remaining)) void store.clearBig(picturesOf(id));
}

function withoutPictures(message: OutboxMessage): OutboxMessage {
  const text = `${message.payload.text}\n\n[${T('фото не приложились')}]`;
  return { ...message, pictured: false, payload: { ...message.payload, images: undefined, text } };
}

async function withPictures(message: OutboxMessage): Promise<OutboxMessage> {
  if (!message.pictured) return message;
  const images = await store.loadBig<Picture[]>(picturesOf(message.id));
  return images ? { ...message, payload: { ...message.payload, images } } : withoutPictures(message);
}

async function post(message: OutboxMessage): Promise<void> {
  const { id, kind, createdAt, payload, by } = message;
  const body = { clientId: id, createdAt: new Date(createdAt).toISOString(), ...payload };
  const path = kind === 'idea' ? '/voice/ideas' : '/support/tickets';
  // The message is sent for its author. If another user is signed in now, it is sent without a session, with the
  // author's email address as the contact.
  const isOwn = by === undefined || by?.id === user()?.id;
  const answer = isOwn
    ? await request('POST', path, body)
    : await request('POST', path, { ...body, contact: payload.contact || by?.mail }, { token: '' });
  drop(id);
  QZ.emit('server:sent', { message, answer });
}

/** Stores the failure. If the server refuses the pictures, the message is sent again without them. */
function noteFailure(message: OutboxMessage, error: ServerError): void {
  const arePicturesRefused = error.status === 413 || error.status === 429 || error.code?.includes('image');
  const nextMessage =
    arePicturesRefused && (message.pictured || message.payload.images) ? withoutPictures(message) : message;
  const failed: OutboxMessage = {
    ...nextMessage,
    tries: message.tries + 1,
    status: 'error',
    error: errorMessage(error),
  };
  const list = everybodys().map((one) => (one.id === message.id ? failed : one));
  if (store.saveAux(FILE, list) && nextMessage !== message) void store.clearBig(picturesOf(message.id));
}

/** Tries to send each message once, including those added meanwhile. Returns how many were sent. */
async function sendAll(): Promise<number> {
  const tried = new Set<string>();
  const next = (): OutboxMessage | undefined =>
    store.leads() ? everybodys().find(({ id }) => !tried.has(id)) : undefined;
  let sent = 0;
  for (let message = next(); message; message = next()) {
    tried.add(message.id);
    try {
      await post(await withPictures(message));
      sent++;
    } catch (error) {
      noteFailure(message, error as ServerError);
    }
  }
  return sent;
}

/** Sends the waiting messages and returns how many were sent. Returns 0 if they are already being sent. */
export async function flush(): Promise<number> {
  if (flushing || !enabled() || everybodys().length === 0) return 0;
  return (flushing = sendAll().finally(() => (flushing = null)));
}

/** Waits for the current sending to end and returns whether the message has been sent. */
export async function isDelivered({ id }: OutboxMessage): Promise<boolean> {
  await flushing;
  return !everybodys().some((one) => one.id === id);
}

/**
 * Stores a message and starts sending it. If there is no space to store it, it is sent directly, and a failure is
 * thrown.
 */
export async function queue(kind: string, content: MessagePayload): Promise<OutboxMessage> {
  const { images = [], ...payload } = content;
  const hasPictures = images.length > 0;
  const who = user();
  const by = who && { id: who.id, mail: who.mail };
  const initialState = { createdAt: Date.now(), tries: 0, status: 'waiting' } as const;
  const message: OutboxMessage = { id: uid(), kind, by, payload, pictured: hasPictures, ...initialState };
  const arePicturesSaved = !hasPictures || (await store.saveBig(picturesOf(message.id), images));
  if (arePicturesSaved && store.saveAux(FILE, [...everybodys(), message])) void flush();
  else await post({ ...message, payload: content }).finally(() => store.clearBig(picturesOf(message.id)));
  return message;
}

QZ.on('server:conn', (answers) => {
  if (answers) void flush();
});
QZ.on('aux:changed', (name) => {
  if (name === FILE && everybodys().some(({ tries }) => tries === 0)) void flush();
});
