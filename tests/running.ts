/** What a page has started and not ended, for the tests which ask that nothing of it piles up. */
import type { CDPSession, Page } from 'playwright-core';
import type { Namespace } from '../src/foundation/qz';

declare const QZ: Required<Namespace>;
/** Each with the text of what it runs. */
declare const timers: Map<number, string>;

/** In the page: from now on it keeps count of its timers. */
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

/** In the page. The bus shows its table of handlers to nobody; it is the map that an event is looked up in. */
function busHandlers(): string[] {
  let bus = new Map<string, unknown[]>();
  const { get } = Map.prototype;
  Reflect.set(Map.prototype, 'get', new Proxy(get, { apply: (_, map) => void (bus = map) }));
  QZ.emit('which' as 'quotes');
  Reflect.set(Map.prototype, 'get', get);
  return [...bus].map(([event, handlers]) => `${event} ${handlers.length}`);
}

export async function handleOf(session: CDPSession, expression: string): Promise<string> {
  return (await session.send('Runtime.evaluate', { expression })).result.objectId ?? '';
}

export async function running(page: Page, session: CDPSession) {
  const listeners = async (target: string): Promise<string[]> => {
    const objectId = await handleOf(session, target);
    const found = await session.send('DOMDebugger.getEventListeners', { objectId });
    return found.listeners.map(({ type }) => type).toSorted();
  };
  return {
    timers: await page.evaluate(() => [...timers.values()]),
    bus: await page.evaluate(busHandlers),
    window: await listeners('window'),
    document: await listeners('document'),
  };
}

/** The app's own loops begin when they like, each with one timer. What a round leaves behind is there again and again. */
export function repeated(texts: readonly string[], allowed = 1): string[] {
  return texts.filter((text) => texts.filter((other) => other === text).length > allowed);
}

/** The archive of candles fills for many minutes after a start, until every instrument has its span: no growth to count. */
export function emptyArchive(page: Page): Promise<void> {
  return page.evaluate(() => QZ.candles.sync().then(() => QZ.candles.clear()));
}

/** The bytes that a collection of garbage leaves. */
export async function heapOf(session: CDPSession): Promise<number> {
  await session.send('HeapProfiler.collectGarbage');
  return (await session.send('Runtime.getHeapUsage')).usedSize;
}

/** Compiled code, and what the browser keeps for whoever watches it, come and go as they like. */
const OWN = new Set(['object', 'array', 'string', 'concatenated string', 'sliced string', 'closure', 'number']);

interface Snapshot {
  snapshot: { meta: { node_fields: string[]; node_types: [string[]] } };
  nodes: number[];
}

/** The bytes of the page's own objects and texts after a collection of garbage. */
export async function objectsOf(session: CDPSession): Promise<number> {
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
