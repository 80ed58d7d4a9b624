/**
 * Through what this page reaches its databases. While a phone sleeps, Safari may end the process that keeps them. To a page that
 * was there before it never opens them again, but to a new frame of that page it does. No other browser says what is heard here,
 * and without that there is no frame.
 */

/** The youngest. Those before it stay: whatever is still open or awaited in one would go with it, and nobody would hear of that. */
let frame: HTMLIFrameElement | null = null;
const reopeners: (() => void)[] = [];

const factory = (): IDBFactory => frame?.contentWindow?.indexedDB ?? indexedDB;

/** A frame's errors are none of the page's own `Error`. */
function isCutOff(error: unknown): boolean {
  const { name, message } = Object(error) as Partial<DOMException>;
  return name === 'UnknownError' && Boolean(message?.includes('Indexed Database server'));
}

function makeFrame(): void {
  frame = document.createElement('iframe');
  frame.hidden = true;
  document.body.append(frame);
}

/** For a database that stays open and is written without asking whether it still is. */
export function onDatabasesLost(reopen: () => void): void {
  reopeners.push(reopen);
}

/** Work that was cut off is done once more, through a new frame that all share. */
export async function withIndexedDb<Answer>(work: (databases: IDBFactory) => Promise<Answer>): Promise<Answer> {
  const asked = factory();
  try {
    return await work(asked);
  } catch (error) {
    if (!isCutOff(error)) throw error;
    const isFirst = factory() === asked;
    if (isFirst) makeFrame();
    const answer = await work(factory());
    // Where the new frame is cut off as well, each reopening would ask for one more frame, without end.
    if (isFirst) for (const reopen of reopeners) reopen();
    return answer;
  }
}
