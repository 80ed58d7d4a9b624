/** Writing articles as an admin and reading them as a guest, with the real server. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { createAccount, createRandomEmail } from '../test-accounts';
import { openInBrowser } from '../open-in-browser';
import { openFileDialog } from '../file-dialog';
import { startOwnServer } from '../settings/settings-steps';
import { createPhonePhoto } from './phone-photo';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const HOSTILE = '"><img src=x onerror=alert(1)>';
const PART = 1000;
const VIDEO = Buffer.concat([Buffer.from('\0\0\0\x18ftypisom'), Buffer.alloc(2 * PART, 'frames')]);

async function pick(page: Page, tool: string, buffer: Buffer): Promise<void> {
  const dialog = await openFileDialog(page, () => page.click(`[data-${tool}]`));
  await dialog.setFiles({ name: 'file', mimeType: 'application/octet-stream', buffer });
}

/**
 * Changes the window's width, and waits until the app has drawn the whole page again. The app does so only when it
 * switches between the narrow and the wide layout.
 */
async function resize(page: Page, width: number): Promise<void> {
  const old = await page.$('#view');
  await page.setViewportSize({ width, height: 800 });
  await page.waitForFunction((view) => !view?.isConnected, old);
}

async function withAdmin() {
  const mail = createRandomEmail();
  const place = await startOwnServer({ items: { 'feature:library': { show: { free: true } } } }, { admins: [mail] });
  const { token, user, key } = await createAccount(place, mail);
  const look = { address: place.address, path: '#library', reducedMotion: true };
  const storage = { 'qz-aux-qz-account': { token, user, key } };
  const admin = await openInBrowser({ ...look, width: 1100, storage, expected: /ERR_| 40[149] | 503 / });
  return { look, admin, place };
}

test('an admin writes an article with a picture and a video; a guest reads it, and again without a connection', async () => {
  const { look, admin } = await withAdmin();
  const text = admin.locator('[name=body]');

  await admin.click('[data-libnew]');
  await admin.fill('[name=title]', HOSTILE);
  await admin.fill('[name=summary]', HOSTILE);
  await admin.fill('[name=tags]', '#<b>, , тест,');
  await text.fill(`\n${HOSTILE}\nКонец https://site.example/a.`);
  await text.press('Home');
  await resize(admin, 900);
  await admin.keyboard.type('!');
  expect(await text.inputValue()).toBe(`\n${HOSTILE}\n!Конец https://site.example/a.`);
  expect(await admin.inputValue('[name=tags]')).toBe('#<b>, , тест,');

  // The editor is drawn again for another window width while the first save is still running. Only one article must be
  // created, and the image must be inserted into it.
  const saves: (() => Promise<void>)[] = [];
  await admin.route('**/v1/library', (route) => void saves.push(() => route.continue()));
  await pick(admin, 'libphoto', await createPhonePhoto(admin));
  await expect.poll(() => saves.length).toBe(1);
  await resize(admin, 1100);
  await saves[0]?.();
  await admin.waitForSelector('.lib-tile img');
  // The server's chunk size is reduced, so that even a small video is uploaded in several chunks.
  await admin.route('**/video', async (route) => {
    const begun = await (await route.fetch()).json();
    await route.fulfill({ json: { ...begun, chunk: PART } });
  });
  await pick(admin, 'libvideo', VIDEO);
  await admin.waitForSelector('.lib-tile video');
  expect(await text.inputValue()).toMatch(/\n!\n\n!\[\]\(\S+\)\n\n@\[\]\(\S+\)\n\nКонец/);
  await admin.click('[data-libpublish]');
  await admin.click('.confirm-sheet .primary');
  await admin.waitForSelector('.lib-article');
  expect(saves).toHaveLength(1);

  await admin.unroute('**/v1/library');
  await admin.evaluate(() =>
    QZ.lib.save(null, { title: 'Комиссии', body: 'Текст', cover: '/v1/media/gone', status: 'published' }),
  );
  const guest = await openInBrowser({ ...look, width: 390, expected: /ERR_| 404 / });
  await guest.locator('.lib-card', { hasText: 'Комиссии' }).waitFor();
  await guest.waitForSelector('.lib-cover', { state: 'detached' });
  const card = guest.locator('.lib-card', { hasText: HOSTILE });
  await guest.fill('.lib-tools input', 'ТЕСТ');
  await card.click();
  const article = guest.locator('.lib-article');
  await guest.waitForFunction(() => document.querySelector<HTMLImageElement>('.lib-img')?.naturalWidth === 40);
  expect((await article.innerText()).split(HOSTILE)).toHaveLength(4);
  expect(await article.locator('.lib-top bdi').allInnerTexts()).toEqual(['#<b>', '#тест']);
  expect(await guest.locator('[onerror], [data-libedit]').count()).toBe(0);
  const served = await fetch((await article.locator('video').getAttribute('src')) ?? '');
  expect(VIDEO.equals(Buffer.from(await served.arrayBuffer()))).toBe(true);
  // The video element must survive the change of the layout when a phone is rotated, so that a playing video continues.
  const video = await guest.$('.lib-article video');
  await resize(guest, 1100);
  await resize(guest, 390);
  expect(await video?.evaluate((shown) => shown.isConnected)).toBe(true);
  const tab = guest.context().waitForEvent('request', (request) => request.url() === 'https://site.example/a');
  await guest.click('.lib-a');
  await tab;

  await expect.poll(() => guest.evaluate(() => QZ.store.bigNames('qz-lib-pic-'))).toHaveLength(1);
  await guest.route('**/v1/**', (route) => route.abort('internetdisconnected'));
  await guest.evaluate(() => QZ.app.go('library'));
  await guest.waitForSelector('.lib-stale .warnbox');
  await card.click();
  expect(await article.innerText()).toContain('Конец site.example/a.');
  await guest.waitForFunction(() => document.querySelector<HTMLImageElement>('.lib-img')?.naturalWidth === 40);

  // The connection fails repeatedly. The app requests the first page again by itself. If a further page fails, the
  // cards and the button stay.
  const pages = [
    null,
    { items: [{ id: 'a', title: 'Тест' }], next: '1' },
    null,
    { items: [{ id: 'b', title: 'Тест' }] },
  ];
  await guest.route(/\/v1\/library(\?|$)/, (route) => {
    const json = pages.shift();
    return json ? route.fulfill({ json }) : route.abort('internetdisconnected');
  });
  await guest.evaluate(() => QZ.app.go('library'));
  await expect
    .poll(async () => {
      await guest.evaluate(() => document.querySelector<HTMLElement>('[data-libmore]')?.click());
      return guest.locator('.lib-card .title').allInnerTexts();
    })
    .toEqual(['Тест', 'Тест']);
});

test('what an admin writes outlasts a reload, the way back, other tabs and a lost session', async () => {
  const { admin } = await withAdmin();
  const text = admin.locator('[name=body]');
  await admin.click('[data-libnew]');
  await admin.fill('[name=title]', 'Комиссии');
  await text.fill('Первый текст');
  await admin.reload();
  expect([await admin.inputValue('[name=title]'), await text.inputValue()]).toEqual(['Комиссии', 'Первый текст']);
  // Waits until the splash screen is gone, because nothing under it can get the focus.
  await admin.waitForSelector('#splash', { state: 'detached' });

  // If a formatting button has replaced the whole text, the user can undo this.
  await text.press('ControlOrMeta+a');
  await admin.click('[data-libmark=hr]');
  expect(await text.inputValue()).toBe('\n\n---\n\n');
  await text.press('ControlOrMeta+z');
  expect(await text.inputValue()).toBe('Первый текст');

  await admin.evaluate(() => QZ.onBack());
  await admin.click('[data-libnew]');
  expect(await text.inputValue()).toBe('Первый текст');

  // The other tab opens the same draft. The user discards it there and begins another article.
  const second = await admin.context().newPage();
  await second.goto(admin.url().replace(/#.*/, '#library'));
  await second.click('[data-libnew]');
  await second.click('[data-librevert]');
  await second.click('.confirm-sheet .danger');
  await expect.poll(() => second.inputValue('[name=title]')).toBe('');
  await second.fill('[name=body]', 'Второй текст');
  await admin.reload();
  await second.reload();
  expect([await text.inputValue(), await second.inputValue('[name=body]')]).toEqual(['Первый текст', 'Второй текст']);
  await second.close();

  // After a sign-out, the app returns to the list of articles. Once the same user is signed in again, the draft is
  // still there.
  const account = await admin.evaluate(() => localStorage.getItem('qz-aux-qz-account') ?? '');
  await admin.evaluate(() => QZ.server.signOut());
  await resize(admin, 900);
  await admin.waitForSelector('.lib-list');
  await admin.evaluate((session) => localStorage.setItem('qz-aux-qz-account', session), account);
  await admin.reload();
  await admin.click('[data-libnew]');
  expect(await text.inputValue()).toBe('Первый текст');
});

test('a save makes one article, replaces nobody’s text without a question and says that the session has ended', async () => {
  const { admin } = await withAdmin();
  const text = admin.locator('[name=body]');
  await admin.click('[data-libnew]');
  await admin.fill('[name=title]', 'Комиссии');
  await text.fill('Первый текст');
  // The response to the first save is lost, and the user continues to write. There must still be only one article.
  await admin.route(
    '**/v1/library',
    async (route) => {
      await route.fetch();
      await route.abort('connectionreset');
    },
    { times: 1 },
  );
  await admin.click('[data-libsave]');
  await waitForToast(admin, 'Нет связи с сервером приложения');
  await text.fill('Больше текста');
  await admin.click('[data-libsave]');
  await admin.waitForSelector('.lib-article');
  expect(await admin.evaluate(async () => (await QZ.lib.list({ drafts: true })).items?.length)).toBe(1);
  await admin.click('[data-libedit]');
  expect([await text.inputValue(), await admin.locator('[data-librevert]').count()]).toEqual(['Больше текста', 0]);

  // Another admin has saved the same article meanwhile, so the app must ask before it replaces that admin's text.
  const saved = () => admin.evaluate(async () => (await QZ.lib.get(QZ.lib.cur ?? '')).body);
  await admin.evaluate(() => QZ.lib.save(QZ.lib.cur, { body: 'Чужой текст' }));
  await text.fill('Третий текст');
  await admin.click('[data-libsave]');
  await admin.locator('.confirm-sheet .btn:not(.danger)').click();
  expect([await saved(), await text.inputValue()]).toEqual(['Чужой текст', 'Третий текст']);
  await admin.click('[data-libsave]');
  await admin.click('.confirm-sheet .danger');
  await admin.waitForSelector('.lib-article');
  expect(await saved()).toBe('Третий текст');

  // Another admin's save reaches the server after the app has checked for newer versions and just before its own save.
  // The app must still ask.
  await admin.click('[data-libedit]');
  await text.fill('Четвёртый текст');
  let quicker = false;
  await admin.route('**/v1/library/*', async (route) => {
    if (route.request().method() === 'POST' && !quicker) {
      quicker = true;
      await route.fetch({ postData: { ...route.request().postDataJSON(), body: 'Ещё один чужой' } });
    }
    await route.fallback();
  });
  await admin.click('[data-libsave]');
  await admin.waitForSelector('.confirm-sheet');
  expect(await saved()).toBe('Ещё один чужой');
  await admin.click('.confirm-sheet .danger');
  await admin.waitForSelector('.lib-article');

  // Another admin deletes the article while it is being edited. Saving can create it again.
  await admin.click('[data-libedit]');
  await text.fill('Пятый текст');
  await admin.evaluate(() => QZ.lib.remove(QZ.lib.cur ?? ''));
  await admin.click('[data-libsave]');
  await admin.click('.confirm-sheet .primary');
  await admin.waitForSelector('.lib-article');
  expect(await saved()).toBe('Пятый текст');

  // The server has ended the session. The failed save signs the user out, and the text stays in the editor.
  await admin.click('[data-libedit]');
  await text.fill('Последний текст');
  await admin.evaluate(async () => {
    const { token } = JSON.parse(localStorage.getItem('qz-aux-qz-account') ?? '');
    const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' };
    await fetch('/v1/auth/signout', { method: 'POST', headers, body: '{}' });
  });
  await admin.click('[data-libsave]');
  await admin.waitForFunction(() => !QZ.server.signedIn());
  expect(await text.inputValue()).toBe('Последний текст');
});

test('a restart of the server in the middle of a video only holds it up, and what has arrived needn’t go again', async () => {
  const { admin, place } = await withAdmin();
  await admin.click('[data-libnew]');
  await admin.fill('[name=title]', 'Комиссии');
  await admin.fill('[name=body]', 'Текст');
  await admin.route('**/video', async (route) => {
    const begun = await (await route.fetch()).json();
    await route.fulfill({ json: { ...begun, chunk: PART } });
  });
  const offsets: number[] = [];
  let restarted: Promise<void> | undefined;
  /**
   * Stops the server. The returned promise resolves once the server is stopped. The server starts again when the
   * promise of `back` has resolved.
   */
  const goDown = (back: () => Promise<unknown>): Promise<void> =>
    new Promise((down) => {
      restarted = place.restart(() => {
        down();
        return back();
      });
    });
  let meanwhile: (() => Promise<unknown>) | null = null;
  await admin.route('**/video/*', async (route) => {
    offsets.push(route.request().postDataJSON().at);
    await meanwhile?.();
    await route.continue();
  });

  // The server is unavailable only briefly, so the same upload continues.
  meanwhile = async () => {
    if (offsets.length === 2)
      await goDown(() => admin.waitForEvent('requestfailed', (request) => /video\/./.test(request.url())));
    else await restarted;
  };
  await pick(admin, 'libvideo', VIDEO);
  await admin.waitForSelector('.lib-tile video');
  expect(offsets).toEqual([0, PART, PART, 2 * PART]);

  // The server is unavailable for longer. The app reports this, the user selects the file again, and only the missing
  // chunks are uploaded.
  const longer = Buffer.concat([VIDEO, Buffer.from('longer')]);
  const told = waitForToast(admin, 'Нет связи с сервером приложения');
  offsets.length = 0;
  meanwhile = async () => offsets.length === 2 && goDown(() => told);
  await pick(admin, 'libvideo', longer);
  await told;
  await restarted;
  offsets.length = 0;
  meanwhile = null;
  await pick(admin, 'libvideo', longer);
  await expect.poll(() => admin.locator('.lib-tile video').count()).toBe(2);
  expect(offsets).toEqual([PART, 2 * PART]);
});
