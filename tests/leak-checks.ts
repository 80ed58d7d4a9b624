/** Counts what a page keeps running, such as timers and listeners, for tests that look for leaks. */
import type { CDPSession, Page } from 'playwright-core';
import type { Namespace } from '../src/foundation/qz';

declare const QZ: Required<Namespace>;
/** The source code of each pending timer's function, by the timer's id. */
declare const timers: Map<number, string>;

/**
 * Runs in the page: replaces the browser's timer functions, so that `timers` contains every pending timer that is
 * started after this call.
 */
export function countTimers(): void {
  const timers = new Map<number, string>();
  const { setTimeout: later, setInterval: often, clearTimeout: cancel, clearInterval: stop } = window;
  Object.assign(globalThis, {
    timers,
    clearTimeout(id: number) {
      timers.delete(id);
      cancel(id);
    },
    clearInterval(id: number) {
      timers.delete(id);
      stop(id);
    },
    setTimeout(run: () => void, ms: number) {
      const id: number = later(() => timers.delete(id) && run(), ms);
      return timers.set(id, String(run)) && id;
    },
    setInterval(run: () => void, ms: number) {
      const id = often(run, ms);
      return timers.set(id, String(run)) && id;
    },
  });
}

/**
 * Runs in the page: returns the number of handlers for each event. The event bus doesn't export its map of handlers, so
 * the map is caught while an event is looked up in it.
 */
function countBusHandlers(): string[] {
  let bus = new Map<string, unknown[]>();
  const { get } = Map.prototype;
  Reflect.set(Map.prototype, 'get', new Proxy(get, { apply: (_, map) => void (bus = map) }));
  QZ.emit('which' as 'quotes');
  Reflect.set(Map.prototype, 'get', get);
  return [...bus].map(([event, handlers]) => `${event} ${handlers.length}`);
}

export async function getObjectId(session: CDPSession, expression: string): Promise<string> {
  return (await session.send('Runtime.evaluate', { expression })).result.objectId ?? '';
}

export async function listRunning(page: Page, session: CDPSession) {
  const listeners = async (target: string): Promise<string[]> => {
    const objectId = await getObjectId(session, target);
    const found = await session.send('DOMDebugger.getEventListeners', { objectId });
    return found.listeners.map(({ type }) => type).toSorted();
  };
  return {
    timers: await page.evaluate(() => [...timers.values()]),
    bus: await page.evaluate(countBusHandlers),
    window: await listeners('window'),
    document: await listeners('document'),
  };
}

/**
 * Returns the texts that occur more than `allowed` times. Tests pass the source code of all pending timers: a leak
 * starts the same timer again and again.
 */
export function findRepeated(texts: readonly string[], allowed = 1): string[] {
  return texts.filter((text) => texts.filter((other) => other === text).length > allowed);
}

/** Empties the candle archive, which otherwise grows for minutes after a start and would look like a leak. */
export function clearCandleArchive(page: Page): Promise<void> {
  return page.evaluate(() => QZ.candles.sync().then(() => QZ.candles.clear()));
}

/** Returns the size of the used heap in bytes after a garbage collection. */
export async function getHeapSize(session: CDPSession): Promise<number> {
  await session.send('HeapProfiler.collectGarbage');
  return (await session.send('Runtime.getHeapUsage')).usedSize;
}

/**
 * The types of objects that `getObjectSize` counts. Compiled code and the debugger's own data are left out, because
 * their size changes even without a leak.
 */
const OWN = new Set(['object', 'array', 'string', 'concatenated string', 'sliced string', 'closure', 'number']);

interface Snapshot {
  snapshot: { meta: { node_fields: string[]; node_types: [string[]] } };
  nodes: number[];
}

/** Returns the size in bytes of the page's own objects and texts after a garbage collection. */
export async function getObjectSize(session: CDPSession): Promise<number> {
  const chunks: string[] = [];
  const collect = ({ chunk }: { chunk: string }): unknown => chunks.push(chunk);
  session.on('HeapProfiler.addHeapSnapshotChunk', collect);
  await session.send('HeapProfiler.takeHeapSnapshot', { reportProgress: false });
  session.off('HeapProfiler.addHeapSnapshotChunk', collect);
  const { snapshot, nodes } = JSON.parse(chunks.join('')) as Snapshot;
  const { node_fields: fields, node_types: types } = snapshot.meta;
  const [type, size] = [fields.indexOf('type'), fields.indexOf('self_size')];
  let bytes = 0;
  for (let i = 0; i < nodes.length; i += fields.length) {
    if (OWN.has(types[0][nodes[i + type] ?? 0] ?? '')) bytes += nodes[i + size] ?? 0;
  }
  return bytes;
}
