import type { CDPSession, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { atDesk } from './steps';

declare const QZ: Required<Namespace>;
declare const running: {
  timers: Set<number>;
  sockets: Set<WebSocket>;
  bus: Map<string, unknown[]>;
};

/** In the page: from now on it keeps count of what is started. */
function keepCount(): void {
  const counted = {
    timers: new Set<number>(),
    sockets: new Set<WebSocket>(),
    bus: new Map(),
  };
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
      // A stream waits two minutes for another chart before it closes; here one second.
      const id: number = later(() => counted.timers.delete(id) && run(), ms === QZ.ticks.LINGER ? 1000 : ms);
      return counted.timers.add(id) && id;
    },
    setInterval(run: () => void, ms: number) {
      const id = often(run, ms);
      return counted.timers.add(id) && id;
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

async function alive(page: Page, session: CDPSession): Promise<object> {
  const handle = async (expression: string): Promise<string> =>
    (await session.send('Runtime.evaluate', { expression })).result.objectId ?? '';
  const listeners = async (target: string): Promise<string[]> =>
    (await session.send('DOMDebugger.getEventListeners', { objectId: await handle(target) })).listeners.map(
      ({ type }) => type,
    );
  const prototypeObjectId = await handle('QZ.vc.AssetChart.prototype');
  const { objects } = await session.send('Runtime.queryObjects', { prototypeObjectId });
  await session.send('Runtime.releaseObject', { objectId: objects.objectId ?? '' });
  const inPage = await page.evaluate(() => {
    for (const socket of running.sockets) if (socket.readyState >= 2) running.sockets.delete(socket);
    return {
      sockets: running.sockets.size,
      // The app's own loops always have some; one left behind by each round would be fifty.
      fewTimers: running.timers.size < 25,
      bus: [...running.bus].map(([event, handlers]) => `${event} ${handlers.length}`),
      shown: document.querySelectorAll('.term canvas').length,
      floating: document.querySelectorAll('.ui-menu').length,
      watch: Object.keys(QZ.app.watch),
    };
  });
  return {
    ...inPage,
    // Of 250 that were made. The script engine may hold the last few for a while, though nothing of the page leads to them.
    fewCharts: Number(/\d+/.exec(objects.description ?? '')) < 20,
    window: await listeners('window'),
    document: await listeners('document'),
  };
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
  const atRest = { fewCharts: true, sockets: 0, fewTimers: true, floating: 0, watch: [] };
  await expect.poll(() => alive(page, session)).toMatchObject(atRest);
  const [before, heapBefore] = [await alive(page, session), await heap()];

  await page.evaluate(rounds, 50);
  await expect.poll(() => alive(page, session)).toEqual(before);
  expect((await heap()) - heapBefore).toBeLessThan(2_000_000);
});
