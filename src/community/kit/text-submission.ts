/**
 * Sends a text to the community exactly once. If no response arrives, the text may have been published anyway. The
 * server is then asked, so that the user neither publishes the text twice nor believes that it was lost.
 */
import { isServerUnreachable } from '../../account/client/requests';
import { getRequestErrorCode, type ServerError } from '../../account/server-error';
import { server } from '../../account/server';
import { createUniqueId } from '../../foundation/helpers';
import { recordOrEmpty } from '../../foundation/type-guards';
import { createDraftId } from '../rules/draft-ids';
import { parseRecords } from './parse-records';

/** The state of sending the text of one input field. It is stored with the draft. */
export interface TextSubmissionState<Typed> {
  /**
   * The id of the input field, which gets a new one after each published text. The server treats texts with the same
   * field id as versions of one post and publishes only one of them.
   */
  field: string;
  /**
   * The most recently sent text, if the server may have published it although no response has arrived. `draft` is the
   * id with which it was sent. Null if there is no such text.
   */
  unheard: { draft: string; typed: Typed } | null;
}

export interface SubmissionResult<Row> {
  record: Row;
  /** Whether the published text is an earlier version. If so, the user's later changes weren't published. */
  isEarlierText: boolean;
}

/**
 * The running requests that publish a text, by draft id. Each promise resolves when its request has ended, also after a
 * failure.
 */
const pendingRequests = new Map<string, Promise<unknown>>();

export function createTextSubmissionState<Typed>(fieldId = createUniqueId()): TextSubmissionState<Typed> {
  return { field: fieldId, unheard: null };
}

/**
 * Restores the state from `stored`, which comes from the device's storage. Older versions of the app stored only the
 * field's id.
 */
export function parseStoredTextSubmissionState<Typed>(
  stored: unknown,
  parseInput: (typed: unknown) => Typed,
): TextSubmissionState<Typed> {
  if (typeof stored === 'string') return createTextSubmissionState(stored);
  const { field, unheard } = recordOrEmpty(stored);
  const { draft, typed } = recordOrEmpty(unheard);
  if (typeof field !== 'string') return createTextSubmissionState();
  return { field, unheard: typeof draft === 'string' ? { draft, typed: parseInput(typed) } : null };
}

export function isSameJson<Typed>(one: Typed, other: Typed): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}

/** The published record of a draft, or null if it isn't published or the request fails. */
export async function fetchPublishedRecordOfDraft<Row extends { id: string }>(draftId: string): Promise<Row | null> {
  await pendingRequests.get(draftId);
  return server.sent(draftId).then(
    (answer) => parseRecords<Row>([answer])[0] ?? null,
    () => null,
  );
}

async function sendAndRecover<Row extends { id: string }>(
  draftId: string,
  sendText: (draftId: string) => Promise<Row>,
): Promise<Row> {
  const request = sendText(draftId);
  const ended = request.then(
    () => pendingRequests.delete(draftId),
    () => pendingRequests.delete(draftId),
  );
  pendingRequests.set(draftId, ended);
  return request.catch(async (error: unknown) => {
    const row = isServerUnreachable(error as ServerError) ? await fetchPublishedRecordOfDraft<Row>(draftId) : null;
    if (row) return row;
    throw error;
  });
}

/**
 * Publishes a text and returns the published record. If this tab has sent an earlier version without receiving a
 * response, and the server has published that version, the earlier version is returned instead. `sendText` sends the
 * text with the given draft id.
 */
export async function submitOnce<Typed, Row extends { id: string }>(
  submission: TextSubmissionState<Typed>,
  input: Typed,
  sendText: (draftId: string) => Promise<Row>,
): Promise<SubmissionResult<Row>> {
  const earlier = submission.unheard;
  const current =
    earlier && isSameJson(earlier.typed, input) ? earlier : { draft: createDraftId(submission.field), typed: input };
  submission.unheard = current;
  try {
    const row = await sendAndRecover(current.draft, sendText);
    Object.assign(submission, createTextSubmissionState());
    return { record: row, isEarlierText: false };
  } catch (error) {
    const { body } = error as ServerError;
    if (!isServerUnreachable(error as ServerError)) submission.unheard = null;
    if (getRequestErrorCode(error) !== 'conflict') throw error;
    Object.assign(submission, createTextSubmissionState());
    const [first] = parseRecords<Row>([recordOrEmpty(body)['first']]);
    // The server has already published an earlier version from this input field. If this tab wasn't waiting for the
    // response to one, it came from another tab, where the user knows of it. The new text is then published as well.
    return earlier && first ? { record: first, isEarlierText: true } : submitOnce(submission, input, sendText);
  }
}
