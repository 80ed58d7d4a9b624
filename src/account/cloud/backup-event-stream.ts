/**
 * The server's event stream that announces new revisions of the diary's copy on the server. The events contain no diary
 * data.
 */
import { store } from '../../foundation/store';
import { getRandomDelay } from '../../foundation/time/waiting';
import { recordOrEmpty } from '../../foundation/type-guards';
import {
  recordServerAddressFailure,
  recordServerAddressResponse,
  listServerAddressesToTry,
} from '../client/server-addresses';
import { setServerConnected } from '../client/server-connection';
import { getAccountRecord, handleSessionEnded, isUserSignedIn } from '../client/account-record';
import { API_VERSION, buildRequestHeaders, isSessionEnding } from '../client/requests';
import type { RevisionInfo } from '../sync/sync-state';

const FIRST_RECONNECT_DELAY = 3000;
const MAX_RECONNECT_DELAY = 30_000;
/**
 * If the server sends nothing for this long, the connection is considered broken and is opened again. The server sends
 * pings more often than this.
 */
const SILENCE_TIMEOUT = 65_000;
const MAX_EVENT_LENGTH = 65_536;

function parseBackupEvent(text: string): RevisionInfo | null {
  const values = (name: string): string[] =>
    text.split('\n').flatMap((line) => (line.startsWith(name) ? line.slice(name.length).trim() : []));
  if (values('event:').at(-1) !== 'backup') return null;
  try {
    const { rev, at, size } = recordOrEmpty(JSON.parse(values('data:').join('\n'))) as unknown as RevisionInfo;
    const isValid = Number.isSafeInteger(rev) && Number.isFinite(size) && (at === null || Number.isFinite(at));
    return isValid && rev >= 0 && size >= 0 ? { rev, at, size } : null;
  } catch {
    return null;
  }
}

async function readEvents(body: ReadableStream<Uint8Array>, onData: () => void, onEvent: (text: string) => void) {
  const reader = body.getReader();
  const decoder = new TextDecoder();
  let buffer = '';
  for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
    onData();
    buffer += decoder.decode(chunk.value, { stream: true }).replaceAll('\r', '');
    if (buffer.length > MAX_EVENT_LENGTH) throw new Error('An event without an end');
    const events = buffer.split('\n\n');
    buffer = events.pop() ?? '';
    events.forEach((text) => onEvent(text));
  }
}

/**
 * Listens for new revisions while the session lasts, and reconnects whenever the connection ends. Returns a function
 * that stops listening.
 */
export function listenForBackupRevisions(onBackup: (meta: RevisionInfo) => void): () => void {
  const { token } = getAccountRecord();
  let lastRevision = 0;
  let reconnectDelay = FIRST_RECONNECT_DELAY;
  let isStopped = false;
  let request: AbortController | undefined;
  /** The timer that ends a silent connection or, while there is no connection, starts the next attempt. */
  let timer: ReturnType<typeof setTimeout> | undefined;

  function startTimer(ms: number, run: () => void): void {
    clearTimeout(timer);
    if (!isStopped) timer = setTimeout(run, ms);
  }
  const watchSilence = (): void => startTimer(SILENCE_TIMEOUT, () => request?.abort());

  function handleEvent(text: string): void {
    const meta = parseBackupEvent(text);
    if (!meta || isStopped) return;
    lastRevision = Math.max(lastRevision, meta.rev);
    onBackup(meta);
  }

  /**
   * Signs this device out because the server has ended the session. Nothing happens while the user may be ending the
   * session himself, in this tab or in the tab that has become the leader. The response to his request then tells him
   * the result.
   */
  function handleUnauthorizedResponse(): void {
    const isCurrentSession = getAccountRecord().token === token;
    if (isCurrentSession && !isSessionEnding(token) && store.leads()) handleSessionEnded();
  }

  async function readStream(address: string, signal: AbortSignal): Promise<void> {
    const headers = { ...buildRequestHeaders(token), Accept: 'text/event-stream' };
    const response = await fetch(`${address}/${API_VERSION}/sync/events?since=${lastRevision}`, {
      headers,
      signal,
      cache: 'no-store',
    });
    if (response.status === 401) return handleUnauthorizedResponse();
    if (!response.ok || !response.body) throw new Error(`HTTP ${response.status}`);
    recordServerAddressResponse(address);
    setServerConnected(true);
    reconnectDelay = FIRST_RECONNECT_DELAY;
    await readEvents(response.body, watchSilence, handleEvent);
  }

  async function connect(): Promise<void> {
    const [address] = listServerAddressesToTry();
    if (isStopped || !address || !isUserSignedIn() || getAccountRecord().token !== token) return;
    request = new AbortController();
    watchSilence();
    await readStream(address, request.signal).catch(() => isStopped || recordServerAddressFailure(address));
    request.abort();
    startTimer(getRandomDelay(reconnectDelay), () => void connect());
    reconnectDelay = Math.min(MAX_RECONNECT_DELAY, reconnectDelay * 2);
  }

  if (typeof ReadableStream !== 'undefined') void connect();
  return () => {
    isStopped = true;
    clearTimeout(timer);
    request?.abort();
  };
}
