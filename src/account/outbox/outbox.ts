/** Messages to the support wait on the device until the server has taken them. No account is needed. */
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
  /** A JPEG in base64. */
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
  /** The server knows a message by it when it comes twice. */
  id: string;
  kind: string;
  /** The account that wrote it; null when nobody was signed in. Older versions didn't say. */
  by?: Pick<User, 'id' | 'mail'> | null;
  payload: MessagePayload;
  /** Its pictures lie among the big records: in the list they would take the diary's room. */
  pictured?: boolean;
  createdAt: number;
  tries: number;
  status: 'waiting' | 'error';
  error?: string;
}

const FILE = 'qz-outbox';
const picturesOf = (id: string): string => `${FILE}-${id}`;

let flushing: Promise<number> | null = null;

/** The oldest first. Read anew each time: another tab may have written or sent one. */
function everybodys(): OutboxMessage[] {
  const stored = store.loadAux(FILE);
  return Array.isArray(stored) ? stored.filter((one) => isRecord(one) && isRecord(one['payload'])) : [];
}

/** Those that whoever is here now may read: none of another account. */
export function outbox(kind?: string): OutboxMessage[] {
  return everybodys().filter((one) => (!one.by || one.by.id === user()?.id) && (!kind || one.kind === kind));
}

export function drop(id: string): void {
  const left = everybodys().filter((one) => one.id !== id);
  if (store.saveAux(FILE, left)) void store.clearBig(picturesOf(id));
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
  // It goes in the name of whoever wrote it. A session that has ended can't tell that, so her address does.
  const isOwn = by === undefined || by?.id === user()?.id;
  const answer = isOwn
    ? await request('POST', path, body)
    : await request('POST', path, { ...body, contact: payload.contact || by?.mail }, { token: '' });
  drop(id);
  QZ.emit('server:sent', { message, answer });
}

/** Pictures that the server refuses aren't tried again: the text goes on without them. */
function noteFailure(message: OutboxMessage, error: ServerError): void {
  const refused = error.status === 413 || error.status === 429 || error.code?.includes('image');
  const kept = refused && (message.pictured || message.payload.images) ? withoutPictures(message) : message;
  const failed: OutboxMessage = { ...kept, tries: message.tries + 1, status: 'error', error: errorMessage(error) };
  const list = everybodys().map((one) => (one.id === message.id ? failed : one));
  if (store.saveAux(FILE, list) && kept !== message) void store.clearBig(picturesOf(message.id));
}

/** Each message is tried once, also one that was written meanwhile. */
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

/** Answers how many this flush sent: 0 when another one is at work. */
export async function flush(): Promise<number> {
  if (flushing || !enabled() || everybodys().length === 0) return 0;
  return (flushing = sendAll().finally(() => (flushing = null)));
}

/** Whether a message has left, once the flush that is at work has ended. */
export async function isDelivered({ id }: OutboxMessage): Promise<boolean> {
  await flushing;
  return !everybodys().some((one) => one.id === id);
}

/** Completes when the message is kept. One that finds no room is sent at once, and fails when that does. */
export async function queue(kind: string, given: MessagePayload): Promise<OutboxMessage> {
  const { images = [], ...payload } = given;
  const pictured = images.length > 0;
  const who = user();
  const by = who && { id: who.id, mail: who.mail };
  const first = { createdAt: Date.now(), tries: 0, status: 'waiting' } as const;
  const message: OutboxMessage = { id: uid(), kind, by, payload, pictured, ...first };
  const roomForPictures = !pictured || (await store.saveBig(picturesOf(message.id), images));
  if (roomForPictures && store.saveAux(FILE, [...everybodys(), message])) void flush();
  else await post({ ...message, payload: given }).finally(() => store.clearBig(picturesOf(message.id)));
  return message;
}

QZ.on('server:conn', (answers) => {
  if (answers) void flush();
});
QZ.on('aux:changed', (name) => {
  if (name === FILE && everybodys().some(({ tries }) => tries === 0)) void flush();
});
