/**
 * Access to IndexedDB that survives a crash of Safari's storage process, which may end while a phone sleeps. After that
 * the page can't open its databases anymore, but a new frame inside the page can. Other browsers don't have this error,
 * so there the frame is never created.
 */

/**
 * The hidden frame through which the page opens its databases after a crash of Safari's storage process. Null as long
 * as there was no such crash. After another crash a new frame is used, but the old one stays in the page, because
 * removing it would silently end its running transactions.
 */
let frame: HTMLIFrameElement | null = null;
const reopeners: (() => void)[] = [];

const getIndexedDb = (): IDBFactory => frame?.contentWindow?.indexedDB ?? indexedDB;

/**
 * Whether the error says that the storage process has ended. An error from a frame isn't an instance of the page's
 * `Error`, so its text is compared.
 */
function isStorageProcessLost(error: unknown): boolean {
  const { name, message } = Object(error) as Partial<DOMException>;
  return name === 'UnknownError' && Boolean(message?.includes('Indexed Database server'));
}

function createFrame(): void {
  frame = document.createElement('iframe');
  frame.hidden = true;
  document.body.append(frame);
}

/**
 * Registers a function that reopens a database. The function is called after a crash of Safari's storage process, which
 * closes all open databases.
 */
export function registerDatabaseReopener(reopen: () => void): void {
  reopeners.push(reopen);
}

/**
 * Calls `work` with the browser's `indexedDB`. If Safari's storage process has crashed, this object no longer works.
 * `work` is then called once more with the `indexedDB` of a new iframe.
 */
export async function runWithIndexedDbAndRetry<Answer>(
  work: (databases: IDBFactory) => Promise<Answer>,
): Promise<Answer> {
  const asked = getIndexedDb();
  try {
    return await work(asked);
  } catch (error) {
    if (!isStorageProcessLost(error)) throw error;
    const isFirst = getIndexedDb() === asked;
    if (isFirst) createFrame();
    const answer = await work(getIndexedDb());
    // The other databases are reopened only now, when the new frame is known to work. Otherwise each of them would
    // create one more frame, without end.
    if (isFirst) for (const reopen of reopeners) reopen();
    return answer;
  }
}
