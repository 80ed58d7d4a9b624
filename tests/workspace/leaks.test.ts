import type { CDPSession, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { atDesk } from './steps';

declare const QZ: Required<Namespace>;
declare const running: {
  /** Each with the text of what it runs. */
  timers: Map<number, string>;
  sockets: Set<WebSocket>;
  charts: number;
  bus: Map<string, unknown[]>;
};

/** In the page: from now on it keeps count of what is started. */
function keepCount(): void {
  const counted = {
    timers: new Map<number, string>(),
    sockets: new Set<WebSocket>(),
    charts: 0,
    bus: new Map(),
  };
  QZ.vc.AssetChart?.guests.push(() => {
    counted.charts++;
    return { destroy: () => void counted.charts-- };
  });
  const { setTimeout: later, setInterval: often, clearTimeout: cancel } = window;
  const clear = (id: number): void => {
    counted.timers.delete(id);
    cancel(id);
  };
  Object.assign(globalThis, {
    running: counted,
    clearTimeout: clear,
    clearInterval: clear,
    setTimeout(run: () => void, ms: number) {
      // A stream waits two minutes for another chart before it closes; here a moment.
      const id: number = later(() => counted.timers.delete(id) && run(), ms === QZ.ticks.LINGER ? 500 : ms);
      return counted.timers.set(id, String(run)) && id;
    },
    setInterval(run: () => void, ms: number) {
      const id = often(run, ms);
      return counted.timers.set(id, String(run)) && id;
    },
    WebSocket: class extends WebSocket {
      constructor(address: string) {
        super(address);
        counted.sockets.add(this);
      }
    },
  });
  // The bus shows its table of handlers to nobody; it is the map that an event is looked up in.
  const { get } = Map.prototype;
  Reflect.set(Map.prototype, 'get', new Proxy(get, { apply: (_, map) => void (counted.bus = map) }));
  QZ.emit('which');
  Reflect.set(Map.prototype, 'get', get);
}

/** In the page: four charts of seconds, one of them swapped, a menu left open, and the tab closed. Answers the sockets that it had. */
async function rounds(count: number): Promise<number> {
  let sockets = 0;
  for (let round = 0; round < count; round++) {
    const cells = ['BTC', 'ETH', 'BTC', 'ETH'].map((a) => ({ a, tf: '1s' }));
    QZ.term.state()?.tabs.push({ id: 'four', lay: '4', cells, act: 1 });
    QZ.term.activate('four');
    await new Promise((done) => requestAnimationFrame(done));
    QZ.term.open({ q: { src: 'okx', sym: 'SOL-USDT', name: 'SOL' } }, { here: true });
    document.querySelector<HTMLElement>(round % 2 ? '[data-wtf]' : '[data-wvenue]')?.click();
    await new Promise((done) => setTimeout(done));
    sockets = Math.max(sockets, [...running.sockets].filter(({ readyState }) => readyState < 2).length);
    QZ.term.close('four');
  }
  return sockets;
}

async function handleOf(session: CDPSession, expression: string): Promise<string> {
  return (await session.send('Runtime.evaluate', { expression })).result.objectId ?? '';
}

/** Those that a collection of garbage leaves. */
async function chartsKept(session: CDPSession): Promise<number> {
  const prototypeObjectId = await handleOf(session, 'QZ.vc.AssetChart.prototype');
  const { objects } = await session.send('Runtime.queryObjects', { prototypeObjectId });
  await session.send('Runtime.releaseObject', { objectId: objects.objectId ?? '' });
  return Number(/\d+/.exec(objects.description ?? '')?.[0]);
}

async function alive(page: Page, session: CDPSession): Promise<object> {
  const listeners = async (target: string): Promise<string[]> => {
    const objectId = await handleOf(session, target);
    return (await session.send('DOMDebugger.getEventListeners', { objectId })).listeners.map(({ type }) => type);
  };
  const inPage = await page.evaluate(() => {
    for (const socket of running.sockets) if (socket.readyState >= 2) running.sockets.delete(socket);
    return {
      charts: running.charts,
      sockets: running.sockets.size,
      // The app's own loops begin when they like, each with one timer. What a round leaves behind is there twice.
      repeatedTimers: [...running.timers.values()].filter((run, i, all) => all.indexOf(run) < i),
      bus: [...running.bus].map(([event, handlers]) => `${event} ${handlers.length}`),
      shown: document.querySelectorAll('.term canvas').length,
      floating: document.querySelectorAll('.ui-menu').length,
      watch: Object.keys(QZ.app.watch),
    };
  });
  return { ...inPage, window: await listeners('window'), document: await listeners('document') };
}

test('fifty tabs of four charts come and go, and nothing of them stays', async () => {
  const page = await atDesk({ width: 1000, height: 600 });
  const session = await page.context().newCDPSession(page);
  const heap = async (): Promise<number> => {
    await session.send('HeapProfiler.collectGarbage');
    return (await session.send('Runtime.getHeapUsage')).usedSize;
  };
  // The archive of candles fills by itself after a start, and would count as growth.
  await page.evaluate(() => QZ.candles.sync());
  await page.evaluate(keepCount);
  expect(await page.evaluate(rounds, 3)).toBeGreaterThan(0);
  const atRest = { charts: 0, sockets: 0, repeatedTimers: [], floating: 0, watch: [] };
  await expect.poll(() => alive(page, session)).toMatchObject(atRest);
  const [before, heapBefore] = [{ ...(await alive(page, session)), ...atRest }, await heap()];

  await page.evaluate(rounds, 50);
  await expect.poll(() => alive(page, session)).toEqual(before);
  // Of 265 destroyed ones. The script engine may hold those of a round or two, though nothing of the page leads to them.
  await expect.poll(() => chartsKept(session)).toBeLessThan(20);
  expect((await heap()) - heapBefore).toBeLessThan(2_000_000);
});
