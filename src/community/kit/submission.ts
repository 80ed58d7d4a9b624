/**
 * A text on its way to the community. When no answer comes, others may read it already: then the server is asked, so that nobody publishes
 * it twice, or writes the next one believing that the first was lost.
 */
import { isServerUnreachable } from '../../account/client/requests';
import { getRequestErrorCode, type ServerError } from '../../account/server-error';
import { server } from '../../account/server';
import { uid } from '../../foundation/helpers';
import { recordOrEmpty } from '../../foundation/type-guards';
import { createDraftId } from '../rules/draft-ids';
import { parseRecords } from './parse-records';

/** What leaves one field. */
export interface Submission<Typed> {
  /** Until a text from here has arrived, the next one is that text in other words. */
  field: string;
  /** Sent, and not heard of. */
  unheard: { draft: string; typed: Typed } | null;
}

export interface SubmissionResult<Row> {
  row: Row;
  /** It is what was sent before. What its writer has made of it since wasn't sent. */
  isFormer: boolean;
}

/** By the name of the draft. */
const underWay = new Map<string, Promise<unknown>>();

export function createSubmission<Typed>(field = uid()): Submission<Typed> {
  return { field, unheard: null };
}

/** `stored` is the device's own, by this version or an older one, which kept the field's name alone. */
export function restoreSubmission<Typed>(stored: unknown, read: (typed: unknown) => Typed): Submission<Typed> {
  if (typeof stored === 'string') return createSubmission(stored);
  const { field, unheard } = recordOrEmpty(stored);
  const { draft, typed } = recordOrEmpty(unheard);
  if (typeof field !== 'string') return createSubmission();
  return { field, unheard: typeof draft === 'string' ? { draft, typed: read(typed) } : null };
}

export function isSameJson<Typed>(one: Typed, other: Typed): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}

/** What has become of a draft; null while nothing has, or nobody can tell. */
export async function fetchSubmittedRecord<Row extends { id: string }>(draft: string): Promise<Row | null> {
  await underWay.get(draft);
  return server.sent(draft).then(
    (answer) => parseRecords<Row>([answer])[0] ?? null,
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
    const row = isServerUnreachable(error as ServerError) ? await fetchSubmittedRecord<Row>(draft) : null;
    if (row) return row;
    throw error;
  });
}

/** `post` sends what was typed, under the name that it is given. */
export async function submitOnce<Typed, Row extends { id: string }>(
  sending: Submission<Typed>,
  typed: Typed,
  post: (draft: string) => Promise<Row>,
): Promise<SubmissionResult<Row>> {
  const before = sending.unheard;
  const now = before && isSameJson(before.typed, typed) ? before : { draft: createDraftId(sending.field), typed };
  sending.unheard = now;
  try {
    const row = await send(now.draft, post);
    Object.assign(sending, createSubmission());
    return { row, isFormer: false };
  } catch (error) {
    const { body } = error as ServerError;
    if (!isServerUnreachable(error as ServerError)) sending.unheard = null;
    if (getRequestErrorCode(error) !== 'conflict') throw error;
    Object.assign(sending, createSubmission());
    const [first] = parseRecords<Row>([recordOrEmpty(body)['first']]);
    // Whoever has sent the first one from another tab knows of it.
    return before && first ? { row: first, isFormer: true } : submitOnce(sending, typed, post);
  }
}
