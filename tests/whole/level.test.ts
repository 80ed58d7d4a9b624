/** Checks for leaks: while the app stays open for an hour, its memory, timers and listeners must not keep growing. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { getMemberPageOptions, createMember } from '../community/feed-steps';
import { countTimers, clearCandleArchive, getObjectSize, findRepeated, listRunning } from '../leak-checks';
import { startOwnServer } from '../settings/settings-steps';
import { loadSampleDiary } from './sample-diary';

declare const QZ: Required<Namespace>;

const SHOWN = { show: { free: true } };
const POLL_SEC = 30;
const TICKS_AN_HOUR = 3600 / POLL_SEC;

/**
 * Returns a time zone where it is noon now, so that the simulated hour doesn't pass midnight, whose prices aren't known
 * yet.
 */
function whereItIsNoon(): string {
  const west = new Date().getUTCHours() - 12;
  return `Etc/GMT${west < 0 ? west : `+${west}`}`;
}

/**
 * Opens the given pages in turn and leaves each after one price update, even if the page is still loading. Stops after
 * `ticks` updates.
 */
async function wander(page: Page, pages: readonly string[], ticks: number): Promise<void> {
  for (let tick = 0; tick < ticks; tick++) {
    const before = await page.evaluate(
      (id) => {
        QZ.app.go(id);
        return QZ.app.lastOk;
      },
      pages[tick % pages.length] ?? '',
    );
    await page.clock.fastForward(POLL_SEC * 1000);
    // Waits for a real update, since the app may plan its next one only after the clock has jumped.
    await page.waitForFunction((then) => QZ.app.lastOk !== then, before);
  }
  await page.evaluate(() => QZ.app.go('overview'));
}

test('after an hour of updates and over a hundred changes of page, there aren’t more timers, listeners or memory', async () => {
  const server = await startOwnServer({ items: { 'feature:library': SHOWN, 'feature:bot': SHOWN } });
  const page = await openInBrowser({
    ...getMemberPageOptions(server, await createMember(server, 'Anna')),
    width: 1000,
    height: 500,
    skin: 'standard',
    clock: true,
    timezone: whereItIsNoon(),
  });
  await loadSampleDiary(page);
  await page.evaluate((pollSec) => {
    Object.assign(QZ.engine.get()?.settings ?? {}, { pollSec });
    return QZ.app.saveChange();
  }, POLL_SEC);
  await page.addInitScript(countTimers);
  await page.reload();
  await page.waitForSelector('#splash', { state: 'detached' });
  const session = await page.context().newCDPSession(page);
  const pages = await page.evaluate(() => Object.keys(QZ.views));
  const alive = async () => {
    const { timers, ...listeners } = await listRunning(page, session);
    // Each page is opened at least five times, so a timer that remains after every visit exists five times or more.
    // Fewer equal timers are allowed, because two or three regular timers may have the same function.
    return { ...listeners, repeatedTimers: findRepeated(timers, 4) };
  };
  const held = async () => {
    await clearCandleArchive(page);
    return { bytes: await getObjectSize(session), ...(await session.send('Memory.getDOMCounters')) };
  };

  // Each page is visited before the first measurement, because what a page creates only once may stay in memory.
  await wander(page, pages, 2 * pages.length);
  const before = await alive();
  const heldBefore = await held();
  await wander(page, pages, TICKS_AN_HOUR);

  await expect.poll(alive).toEqual({ ...before, repeatedTimers: [] });
  const { bytes, nodes } = await held();
  expect(bytes - heldBefore.bytes).toBeLessThan(2_000_000);
  expect(nodes - heldBefore.nodes).toBeLessThan(1000);
  expect(await page.evaluate(() => QZ.server.signedIn())).toBe(true);
});
