/** The scroll position of a feed: the post that the user is reading stays in place when the page changes. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { clickInSheet } from '../account/sign-in-steps';
import { startOwnServer } from '../settings/settings-steps';
import { waitForToast } from '../toasts';
import { openWorkspace, waitForCandles } from '../workspace/workspace-steps';
import { getMemberPageOptions, type Member, createMember, openFeed } from './feed-steps';

declare const QZ: Required<Namespace>;

const PAGES = 4;

/** Publishes `count` posts with texts of different lengths, so that their heights differ. */
async function write(who: Member, count: number, words = 'слово'): Promise<void> {
  for (let n = 0; n < count; n++) {
    const text = `${n} ${`${words} `.repeat(1 + ((n * 37) % 90))}`;
    await who.ask('/voice/community', { title: '', text, symbols: [] });
  }
}

/**
 * Loads the first `PAGES` pages of a feed and scrolls to the middle. `scroller` is the selector of the element that
 * scrolls.
 */
async function readOn(page: Page, scroller: string): Promise<void> {
  const posts = page.locator(`${scroller} .v-post`);
  for (let pages = 1; pages < PAGES; pages++) {
    const answered = page.waitForResponse(/community\?.*cursor/);
    await page.locator(`${scroller} [data-vmorepage]`).click();
    await answered;
    await page.waitForFunction(
      ([box, n]) => document.querySelectorAll(`${box} .v-batch`).length > Number(n),
      [scroller, pages],
    );
  }
  await posts.first().waitFor({ state: 'attached' });
  await page.locator(scroller).evaluate(async (view) => {
    view.scrollTo(0, view.scrollHeight / 2);
    await new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)));
  });
}

/**
 * Returns the id of the post that the user is reading, and its distance in pixels from the top of the visible part of
 * the feed.
 */
function reading(page: Page, scroller = '#view'): Promise<[id: string, top: number]> {
  return page.locator(scroller).evaluate((view) => {
    const { top, height } = view.getBoundingClientRect();
    const cards = [...view.querySelectorAll<HTMLElement>('.v-post')];
    const card = cards.find((one) => one.getBoundingClientRect().bottom > top + height * 0.3);
    return [card?.dataset['vpost'] ?? '', Math.round((card?.getBoundingClientRect().top ?? 0) - top)];
  });
}

/** Calls `cause`, and waits until the app has drawn the whole page again because of it. */
async function redrawn(page: Page, cause: () => Promise<unknown>): Promise<void> {
  const old = await page.$('#view');
  await cause();
  await page.waitForFunction((view) => !view?.isConnected, old);
}

test('a change in another tab, a saved profile, a rotated tablet and a visit to another page keep the reader’s position', async () => {
  const place = await startOwnServer();
  const [anna, boris] = [await createMember(place, 'Anna'), await createMember(place, 'Boris')];
  await write(boris, 20 * PAGES);
  const page = await openFeed(place, anna, { width: 1000 });
  await readOn(page, '#view');
  const post = await reading(page);
  const same = () => expect.poll(() => reading(page)).toEqual([post[0], expect.closeTo(post[1], -1)]);

  // The window is resized before a second tab is opened, because that tab would cause additional redraws of this page.
  await redrawn(page, () => page.setViewportSize({ width: 700, height: 1000 }));
  expect((await reading(page))[0]).toBe(post[0]);
  await redrawn(page, () => page.setViewportSize({ width: 1000, height: 700 }));
  await same();

  const second = await page.context().newPage();
  await second.goto(`${place.address}/#overview`);
  await second.waitForSelector('#view[data-view]');
  await redrawn(page, () =>
    second.evaluate(() => {
      const { app, engine, util } = QZ;
      engine.addAsset({ id: 'BTC', ticker: 'BTC', sym: 'BTCUSDT', cat: engine.FUND, kind: 'market' });
      engine.addOp({ d: util.addDays(util.today(), -1), type: 'deposit', asset: 'BTC', qty: 1, price: 1000 });
      // The other tab shows another section of the community.
      Object.assign(engine.get()?.settings ?? {}, { voiceTab: 'ideas' });
      return app.afterDataChange();
    }),
  );
  await second.close();
  await same();

  await page.evaluate(() => QZ.profile.editSheet());
  await page.waitForSelector('.sheet [name=about], .sheet textarea');
  await clickInSheet(page, 'Сохранить');
  await waitForToast(page, 'Профиль сохранён');
  await same();

  await page.evaluate(() => QZ.app.go('overview'));
  await write(boris, 25, 'новое');
  await page.evaluate(() => QZ.app.go('voice'));
  await same();
  await page.waitForFunction(() => document.querySelectorAll('.v-batch').length === 5);
  await same();
  await page.locator('#view').evaluate((view) => view.scrollTo(0, 0));
  await expect.poll(() => page.locator('#view .v-text').first().textContent()).toMatch(/^24 новое/);
});

test('after a reply is deleted, the next one takes its place in the window', async () => {
  const place = await startOwnServer();
  const boris = await createMember(place, 'Boris');
  const { id } = await boris.ask('/voice/community', { text: 'Пост' });
  for (let n = 0; n < 30; n++)
    await boris.ask(`/voice/community/${id}/comments`, { text: `${n}. ${'слово '.repeat(100)}` });
  const page = await openFeed(place, boris);
  await page.locator(`#view [data-vthread="${id}"]`).click();
  const reply = (n: number) => page.locator('.v-reply', { hasText: `${n}. слово` });
  // The test scrolls past replies that were never in the window. The deleted reply is the first one in the window.
  await reply(25).evaluate((row) => row.scrollIntoView());
  await reply(25).locator('[data-vrmenu]').click();
  const top = (await reply(25).boundingBox())?.y ?? 0;
  await clickInSheet(page, 'Удалить ответ');
  await clickInSheet(page, 'Удалить');
  await waitForToast(page, 'Ответ удалён');
  // Waits for the replies, and so for any request for them that is still running.
  await page.evaluate((post) => QZ.server.comments('community', post), id);
  await expect.poll(async () => (await reply(26).boundingBox())?.y).toBeCloseTo(top, -1);
});

test('the scroll bar knows every post’s height before it was seen', async () => {
  const place = await startOwnServer();
  await write(await createMember(place, 'Boris'), 20 * PAGES);
  const page = await openFeed(place, null);
  await readOn(page, '#view');
  const heights = (): Promise<number[]> =>
    page.locator('#view').evaluate(async (view) => {
      const seen = new Set<number>();
      for (let y = 0; y < view.scrollHeight; y += view.clientHeight) {
        view.scrollTo(0, y);
        await new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)));
        seen.add(view.scrollHeight);
      }
      return [...seen];
    });
  const seen = await heights();
  expect(Math.max(...seen) - Math.min(...seen)).toBeLessThan(3);

  // At another width all posts have other heights, also those outside the window.
  await page.setViewportSize({ width: 580, height: 700 });
  expect((await heights()).at(-1)).toBeLessThan(Math.min(...seen) - 1000);
  await page.setViewportSize({ width: 390, height: 700 });
  await expect.poll(() => page.locator('#view').evaluate((view) => view.scrollHeight)).toBeCloseTo(seen[0] ?? 0, -1);
});

test('with the keyboard, the focus moves to the first new post and returns to the same button', async () => {
  const place = await startOwnServer();
  const boris = await createMember(place, 'Boris');
  await write(boris, 45);
  const page = await openFeed(place, boris);
  const focused = () => page.evaluate(() => document.activeElement?.closest<HTMLElement>('.v-post')?.dataset['vpost']);
  await page.locator('[data-vmorepage]').focus();
  await page.keyboard.press('Enter');
  const first = await page.locator('.v-batch:nth-child(2) .v-post').first().getAttribute('data-vpost');
  await expect.poll(focused).toBe(first);

  const post = page.locator(`#view [data-vpost="${first}"]`);
  await post.locator('.rx-add').press('Enter');
  await page.locator('.rx-list button').first().press('Enter');
  await post.locator('.rx-chip').waitFor();
  await post.locator('[data-vthread]').press('Enter');
  await page.locator('.sheet textarea').waitFor();
  await redrawn(page, () => page.evaluate(() => QZ.app.afterDataChange()));
  await page.keyboard.press('Escape');
  await expect.poll(focused).toBe(first);

  const next = await post.locator('+ .v-post').getAttribute('data-vpost');
  await post.locator('[data-vmenu]').press('Enter');
  await clickInSheet(page, 'Удалить пост');
  await clickInSheet(page, 'Удалить');
  await expect.poll(focused).toBe(next);
});

test('the panel beside a chart keeps the reader’s position, too, and continues to search until it has found something', async () => {
  const place = await startOwnServer();
  const vera = await createMember(place, 'Vera');
  await write(vera, 20 * PAGES, 'биткоин');
  const page = await openWorkspace({ ...getMemberPageOptions(place, vera), width: 1280, height: 700 });
  await page.evaluate(() => QZ.term.open({ a: 'BTC' }));
  // The first two responses are empty, as when the server has searched a part of the feed without finding a post about
  // the coin.
  let asked = 0;
  await page.route(/voice\/community\?about/, (route) =>
    asked++ < 2 ? route.fulfill({ json: { items: [], next: '99999' } }) : route.fallback(),
  );
  await page.click('[data-wmode="voice"]');
  await waitForCandles(page);
  await page.click('[data-vptab="community"]');
  await page.locator('.v-panel .v-post').first().waitFor();
  await readOn(page, '.v-panel');
  const post = await reading(page, '.v-panel');
  await page.evaluate(() => QZ.term.home());
  await page.waitForSelector('.v-panel', { state: 'detached' });
  await page.evaluate(() => QZ.term.open({ a: 'BTC' }));
  await expect.poll(() => reading(page, '.v-panel')).toEqual([post[0], expect.closeTo(post[1], -1)]);
  // Another chart shows the feed of its own coin.
  await page.evaluate(() => QZ.term.open({ a: 'ETH' }));
  await page.locator('[data-vpall]', { hasText: 'ETH' }).waitFor();
  await page.evaluate(() => QZ.term.open({ a: 'BTC' }));
  await expect.poll(() => reading(page, '.v-panel')).toEqual([post[0], expect.closeTo(post[1], -1)]);
});
