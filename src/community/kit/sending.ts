/**
 * A text on its way to the community. When no answer comes, others may read it already: then the server is asked, so that nobody publishes
 * it twice, or writes the next one believing that the first was lost.
 */
import { unanswered } from '../../account/client/requests';
import { codeOf, type ServerError } from '../../account/failure';
import { server } from '../../account/server';
import { uid } from '../../foundation/helpers';
import { recordOr } from '../../foundation/untrusted';
import { newDraft } from '../rules/drafts';
import { rowsOf } from './rows';

/** What leaves one field. */
export interface Sending<Typed> {
  /** Until a text from here has arrived, the next one is that text in other words. */
  field: string;
  /** Sent, and not heard of. */
  unheard: { draft: string; typed: Typed } | null;
}

export interface Delivered<Row> {
  row: Row;
  /** It is what was sent before. What its writer has made of it since wasn't sent. */
  isFormer: boolean;
}

/** By the name of the draft. */
const underWay = new Map<string, Promise<unknown>>();

export function startSending<Typed>(field = uid()): Sending<Typed> {
  return { field, unheard: null };
}

/** `stored` is the device's own, by this version or an older one, which kept the field's name alone. */
export function storedSending<Typed>(stored: unknown, read: (typed: unknown) => Typed): Sending<Typed> {
  if (typeof stored === 'string') return startSending(stored);
  const { field, unheard } = recordOr(stored);
  const { draft, typed } = recordOr(unheard);
  if (typeof field !== 'string') return startSending();
  return { field, unheard: typeof draft === 'string' ? { draft, typed: read(typed) } : null };
}

export function isSame<Typed>(one: Typed, other: Typed): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}

/** What has become of a draft; null while nothing has, or nobody can tell. */
export async function arrived<Row extends { id: string }>(draft: string): Promise<Row | null> {
  await underWay.get(draft);
  return server.sent(draft).then(
    (answer) => rowsOf<Row>([answer])[0] ?? null,
    () => null,
  );
}

async function send<Row extends { id: string }>(draft: string, post: (draft: string) => Promise<Row>): Promise<Row> {
  const asked = post(draft);
  const ended = asked.then(
    () => underWay.delete(draft),
    () => underWay.delete(draft),
  );
  underWay.set(draft, ended);
  return asked.catch(async (error: unknown) => {
    const row = unanswered(error as ServerError) ? await arrived<Row>(draft) : null;
    if (row) return row;
    throw error;
  });
}

/** `post` sends what was typed, under the name that it is given. */
export async function deliver<Typed, Row extends { id: string }>(
  sending: Sending<Typed>,
  typed: Typed,
  post: (draft: string) => Promise<Row>,
): Promise<Delivered<Row>> {
  const before = sending.unheard;
  const now = before && isSame(before.typed, typed) ? before : { draft: newDraft(sending.field), typed };
  sending.unheard = now;
  try {
    const row = await send(now.draft, post);
    Object.assign(sending, startSending());
    return { row, isFormer: false };
  } catch (error) {
    const { body } = error as ServerError;
    if (!unanswered(error as ServerError)) sending.unheard = null;
    if (codeOf(error) !== 'conflict') throw error;
    Object.assign(sending, startSending());
    const [first] = rowsOf<Row>([recordOr(body)['first']]);
    // Whoever has sent the first one from another tab knows of it.
    return before && first ? { row: first, isFormer: true } : deliver(sending, typed, post);
  }
}
