import type { CDPSession, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { countTimers, clearCandleArchive, getObjectId, getHeapSize, findRepeated, listRunning } from '../leak-checks';
import { openWorkspace } from './workspace-steps';

declare const QZ: Required<Namespace>;
declare const started: { sockets: Set<WebSocket>; charts: number };

/**
 * Runs in the page: starts to count the open charts and to collect all new web sockets, both in the global variable
 * `started`.
 */
function keepCount(): void {
  const counted = { sockets: new Set<WebSocket>(), charts: 0 };
  QZ.vc.AssetChart?.guests.push(() => {
    counted.charts++;
    return { destroy: () => void counted.charts-- };
  });
  const { setTimeout: later } = window;
  Object.assign(globalThis, {
    started: counted,
    // A web socket normally stays open for two minutes in case another chart needs it. The test reduces this time to
    // half a second.
    setTimeout: (run: () => void, ms: number) => later(run, ms === QZ.ticks.LINGER ? 500 : ms),
    WebSocket: class extends WebSocket {
      constructor(address: string) {
        super(address);
        counted.sockets.add(this);
      }
    },
  });
}

/**
 * Runs in the page, `count` times: opens a tab with four charts of one-second candles, replaces one chart, leaves a
 * menu open and closes the tab. Returns the largest number of web sockets that were open at once.
 */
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
    sockets = Math.max(sockets, [...started.sockets].filter(({ readyState }) => readyState < 2).length);
    QZ.term.close('four');
  }
  return sockets;
}

/** Returns how many chart objects are still in memory after a garbage collection. */
async function chartsKept(session: CDPSession): Promise<number> {
  const prototypeObjectId = await getObjectId(session, 'QZ.vc.AssetChart.prototype');
  const { objects } = await session.send('Runtime.queryObjects', { prototypeObjectId });
  await session.send('Runtime.releaseObject', { objectId: objects.objectId ?? '' });
  return Number(/\d+/.exec(objects.description ?? '')?.[0]);
}

async function alive(page: Page, session: CDPSession): Promise<object> {
  const { timers, ...listeners } = await listRunning(page, session);
  const inPage = await page.evaluate(() => {
    for (const socket of started.sockets) if (socket.readyState >= 2) started.sockets.delete(socket);
    return {
      charts: started.charts,
      sockets: started.sockets.size,
      shown: document.querySelectorAll('.term canvas').length,
      floating: document.querySelectorAll('.ui-menu').length,
      watch: Object.keys(QZ.app.watch),
    };
  });
  return { ...inPage, ...listeners, repeatedTimers: findRepeated(timers) };
}

test('fifty tabs of four charts are opened and closed without a memory leak', async () => {
  const page = await openWorkspace({ width: 1000, height: 600, globals: { QZ_MADE_UP: false } });
  const session = await page.context().newCDPSession(page);
  await page.evaluate(countTimers);
  await page.evaluate(keepCount);
  expect(await page.evaluate(rounds, 3)).toBeGreaterThan(0);
  const atRest = { charts: 0, sockets: 0, repeatedTimers: [], floating: 0, watch: [] };
  await expect.poll(() => alive(page, session)).toMatchObject(atRest);
  const before = { ...(await alive(page, session)), ...atRest };
  await clearCandleArchive(page);
  const heapBefore = await getHeapSize(session);

  await page.evaluate(rounds, 50);
  await expect.poll(() => alive(page, session)).toEqual(before);
  // The test has destroyed 265 charts. The JavaScript engine may keep those of the last rounds in memory for a while.
  await expect.poll(() => chartsKept(session)).toBeLessThan(20);
  await clearCandleArchive(page);
  expect((await getHeapSize(session)) - heapBefore).toBeLessThan(2_000_000);
});
