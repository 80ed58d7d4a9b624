import type { CDPSession, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { countTimers, emptyArchive, handleOf, heapOf, repeated, running } from '../running';
import { atDesk } from './steps';

declare const QZ: Required<Namespace>;
declare const started: { sockets: Set<WebSocket>; charts: number };

/** In the page: from now on it keeps count of its charts and streams. */
function keepCount(): void {
  const counted = { sockets: new Set<WebSocket>(), charts: 0 };
  QZ.vc.AssetChart?.guests.push(() => {
    counted.charts++;
    return { destroy: () => void counted.charts-- };
  });
  const { setTimeout: later } = window;
  Object.assign(globalThis, {
    started: counted,
    // A stream waits two minutes for another chart before it closes; here a moment.
    setTimeout: (run: () => void, ms: number) => later(run, ms === QZ.ticks.LINGER ? 500 : ms),
    WebSocket: class extends WebSocket {
      constructor(address: string) {
        super(address);
        counted.sockets.add(this);
      }
    },
  });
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
    sockets = Math.max(sockets, [...started.sockets].filter(({ readyState }) => readyState < 2).length);
    QZ.term.close('four');
  }
  return sockets;
}

/** Those that a collection of garbage leaves. */
async function chartsKept(session: CDPSession): Promise<number> {
  const prototypeObjectId = await handleOf(session, 'QZ.vc.AssetChart.prototype');
  const { objects } = await session.send('Runtime.queryObjects', { prototypeObjectId });
  await session.send('Runtime.releaseObject', { objectId: objects.objectId ?? '' });
  return Number(/\d+/.exec(objects.description ?? '')?.[0]);
}

async function alive(page: Page, session: CDPSession): Promise<object> {
  const { timers, ...listeners } = await running(page, session);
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
  return { ...inPage, ...listeners, repeatedTimers: repeated(timers) };
}

test('fifty tabs of four charts come and go, and nothing of them stays', async () => {
  const page = await atDesk({ width: 1000, height: 600, globals: { QZ_MADE_UP: false } });
  const session = await page.context().newCDPSession(page);
  await page.evaluate(countTimers);
  await page.evaluate(keepCount);
  expect(await page.evaluate(rounds, 3)).toBeGreaterThan(0);
  const atRest = { charts: 0, sockets: 0, repeatedTimers: [], floating: 0, watch: [] };
  await expect.poll(() => alive(page, session)).toMatchObject(atRest);
  const before = { ...(await alive(page, session)), ...atRest };
  await emptyArchive(page);
  const heapBefore = await heapOf(session);

  await page.evaluate(rounds, 50);
  await expect.poll(() => alive(page, session)).toEqual(before);
  // Of 265 destroyed ones. The script engine may hold those of a round or two, though nothing of the page leads to them.
  await expect.poll(() => chartsKept(session)).toBeLessThan(20);
  await emptyArchive(page);
  expect((await heapOf(session)) - heapBefore).toBeLessThan(2_000_000);
});
