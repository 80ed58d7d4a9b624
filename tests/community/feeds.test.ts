/** The feeds of the community, with the real server. */
import { parse as exifOf } from 'exifr';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { runAdminCommand } from '../../server/admin/commands';
import type { Namespace } from '../../src/foundation/qz';
import { clickInSheet, getTopSheet } from '../account/sign-in-steps';
import { openFileDialog } from '../file-dialog';
import { startOwnServer } from '../settings/settings-steps';
import { openWorkspace, waitForCandles } from '../workspace/workspace-steps';
import {
  findPost,
  getMemberPageOptions,
  delayNextRequest,
  type Member,
  createMember,
  readReplies,
  openFeed,
} from './feed-steps';
import { createPhonePhoto } from './phone-photo';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const HOSTILE = `"><img src=x onerror=alert(1)><i id=evil>&amp;`;

/** Signs a member in without the sign-in form, by storing the session in the app's account. */
function signInAgain(page: Page, { token, user }: Member): Promise<void> {
  return page.evaluate(
    (session) => {
      Object.assign(QZ.server.account(), session);
      QZ.emit('server:account');
    },
    { token, user },
  );
}

async function report(page: Page, text: string): Promise<void> {
  await findPost(page, text).locator('[data-vmenu]').click();
  await clickInSheet(page, 'Пожаловаться');
  await clickInSheet(page, 'Мошенничество');
  await clickInSheet(page, 'Отправить жалобу');
}

test('a post with a photo is answered, gets reactions, is hidden by three reports and restored; its author is banned', async () => {
  const place = await startOwnServer();
  const moderate = (...words: string[]): string => runAdminCommand({ dataDir: place.dataDir, simulated: true }, words);
  const [anna, boris] = [await createMember(place, 'Anna'), await createMember(place, 'Boris')];
  const [writer, reader] = await Promise.all([openFeed(place, anna), openFeed(place, boris, { width: 1000 })]);

  const photo = await createPhonePhoto(writer);
  expect(await exifOf(photo)).toMatchObject({ Make: 'Cam', latitude: 59.5 });
  await writer.click('[data-vcompose]');
  await writer.fill('[name=text]', 'Мой первый пост');
  const dialog = await openFileDialog(writer, () => clickInSheet(writer, 'Добавить'));
  await dialog.setFiles({ name: 'photo.jpg', mimeType: 'image/jpeg', buffer: photo });
  await writer.waitForSelector('.pic-tiles img');
  // Closing the sheet keeps the text as a draft.
  await writer.keyboard.press('Escape');
  await writer.locator('.pic-tiles').waitFor({ state: 'detached' });
  await writer.click('[data-vcompose]');
  await writer.waitForSelector('.pic-tiles img');
  await clickInSheet(writer, 'Опубликовать');
  await findPost(writer, 'Мой первый пост').waitFor();

  await reader.click('[data-vtab="community"]');
  const post = findPost(reader, 'Мой первый пост');
  await post.locator('[data-vimg]').click();
  const shown = await reader.locator('.viewer img').evaluate(async (picture: HTMLImageElement) => {
    await picture.decode();
    const pen = new OffscreenCanvas(80, 80).getContext('2d');
    pen?.drawImage(picture, 0, 0);
    const red = [10, 70].map((y) => (pen?.getImageData(20, y, 1, 1).data[0] ?? 0) > 200);
    return { src: picture.src, size: [picture.naturalWidth, picture.naturalHeight], red };
  });
  expect(shown).toMatchObject({ size: [40, 80], red: [true, false] });
  expect(await exifOf(await (await fetch(shown.src)).arrayBuffer())).toBeUndefined();
  await reader.keyboard.press('Escape');

  // A reaction given in the feed is still there after a reply is sent from the thread.
  await post.locator('[data-vrxpick]').click();
  await Promise.all([reader.waitForResponse(/react$/), reader.click('.rx-list [aria-label="Огонь"]')]);
  await post.locator('[data-vthread]').click();
  await reader.fill('.v-answer textarea', 'Хороший снимок');
  await clickInSheet(reader, 'Закрыть');
  await reader.locator('.v-answer').waitFor({ state: 'detached' });
  await post.locator('[data-vthread]').click();
  await clickInSheet(reader, 'Отправить');
  await expect.poll(() => readReplies(reader)).toEqual(['Хороший снимок']);
  expect(await reader.locator('.rx-chip[aria-pressed=true]').allTextContents()).toEqual(['1', '1']);
  expect(await post.locator('[data-vthread]').textContent()).toBe('1');
  await clickInSheet(reader, 'Закрыть');

  const id = String(await post.getAttribute('data-vpost'));
  for (const nick of ['Clara', 'Denis'])
    await (await createMember(place, nick)).ask(`/voice/community/${id}/report`, { reason: 'spam' });
  await report(reader, 'Мой первый пост');
  await waitForToast(reader, 'Жалоба отправлена — запись скрыта до проверки');
  expect(await post.count()).toBe(0);

  moderate('restore', id);
  await reader.click('[data-vtab="community"]');
  await post.locator('.rx-chip[aria-pressed=true]').waitFor();

  moderate('ban', 'Anna', '7', 'реклама');
  await findPost(writer, 'Мой первый пост').locator('[data-vthread]').click();
  await writer.click('[data-vrreply]');
  await writer.keyboard.type('Спасибо');
  await clickInSheet(writer, 'Отправить');
  await waitForToast(writer, 'Аккаунту временно запрещено писать в «Ruzer»: реклама');
  moderate('unban', 'Anna');
  // The draft also stores which reply it answers.
  await clickInSheet(writer, 'Закрыть');
  await writer.locator('.v-answer').waitFor({ state: 'detached' });
  await findPost(writer, 'Мой первый пост').locator('[data-vthread]').click();
  await clickInSheet(writer, 'Отправить');
  await expect.poll(() => writer.locator('.v-quote').allTextContents()).toEqual(['Boris Хороший снимок']);
});

test('a guest reads, is asked to sign in for more, and sees the feed once the network is back', async () => {
  const page = await openFeed(await startOwnServer(), null);
  await page.locator('[data-vthread]', { hasText: /\d/ }).first().click();
  await page.locator('.v-reply').first().waitFor();
  await page.locator('.v-thread [data-vrxpick]').first().click();
  await getTopSheet(page).getByText('Чтобы ставить реакции, нужен аккаунт').waitFor();
  await clickInSheet(page, 'Закрыть');
  await clickInSheet(page, 'Закрыть');

  await page.click('[data-vtab="news"]');
  const text = await page.locator('.v-text.cut').first().textContent();
  await page.context().setOffline(true);
  await page.locator('.v-read').first().click();
  await expect.poll(() => page.locator('.v-reader .v-text').allTextContents()).toEqual(text?.split('\n'));
  await clickInSheet(page, 'Закрыть');
  await page.click('[data-vtab="ideas"]');
  await page.getByText('Сервер недоступен: Нет связи с сервером приложения').waitFor();
  expect(await page.locator('.v-soon').count()).toBe(0);
  await page.click('[data-vretry]');
  await page.context().setOffline(false);
  await page.locator('.v-post').first().waitFor();
});

test('markup in any field is shown as text, and links that aren’t web addresses open nothing', async () => {
  const place = await startOwnServer();
  const anna = await createMember(place, 'Anna');
  await anna.ask('/voice/community', { title: '', text: `Столб${'\n.'.repeat(2900)}`, symbols: [] });
  const page = await openFeed(place, anna);
  expect((await findPost(page, 'Столб').boundingBox())?.height).toBeLessThan(5000);
  // A field that the user has already chosen keeps the focus when the sheet is ready.
  const stays = await page.locator('[data-vcompose]').evaluate(async (button: HTMLElement) => {
    button.click();
    const title = document.querySelector<HTMLElement>('[name=title]');
    title?.focus();
    await new Promise((opened) => setTimeout(opened, 100));
    return document.activeElement === title;
  });
  expect(stays).toBe(true);
  for (const name of ['title', 'text', 'tickers']) await page.fill(`[name=${name}]`, HOSTILE);
  await clickInSheet(page, 'Опубликовать');
  await findPost(page, HOSTILE).locator('[data-vthread]').click();
  await page.fill('.v-answer textarea', HOSTILE);
  await clickInSheet(page, 'Отправить');
  await expect
    .poll(() => page.locator('.v-thread :is(.v-title, .v-text)').allTextContents())
    .toEqual([HOSTILE, HOSTILE, HOSTILE]);
  await clickInSheet(page, 'Закрыть');

  // The tested server checks its data. These fields are set in the response itself, because another server might not
  // check them.
  const fields = 'id title text author authorId avatar badge glow handle image url at comments'.split(' ');
  const all = Object.fromEntries(fields.map((name) => [name, HOSTILE]));
  const source = { name: HOSTILE, url: 'javascript:alert(1)' };
  const item = {
    ...all,
    symbols: [HOSTILE],
    images: [{ url: HOSTILE }],
    sources: [source],
    reactions: { up: HOSTILE, [HOSTILE]: 1 },
  };
  const reply = { ...all, replyTo: { id: 'gone', author: HOSTILE }, reactions: {} };
  await page.route(/voice\/news$/, (route) =>
    route.fulfill({ json: { items: [item, { ...item, id: 'constructor', kind: 'x' }] } }),
  );
  await page.route(/\/comments$/, (route) => route.fulfill({ json: { items: [reply] } }));
  await page.route(/\/article$/, (route) => route.fulfill({ json: { ...all, source, paragraphs: [HOSTILE] } }));
  const opened = await page.evaluateHandle(() => {
    const addresses: unknown[] = [];
    window.open = (address) => (addresses.push(address), null);
    return addresses;
  });
  await page.click('[data-vtab="news"]');
  for (const button of ['[data-vurl]', '.v-read']) await page.locator(button).first().click();
  await page.locator('.v-reader .v-text', { hasText: HOSTILE }).waitFor();
  expect(await page.locator('.v-reader .btn').isDisabled()).toBe(true);
  expect(await page.locator('#evil, [onerror]').count()).toBe(0);
  await clickInSheet(page, 'Закрыть');
  for (const button of ['[data-vthread]', '[data-vrreply]', '.v-thread [data-vurl]', '[data-vrmenu]'])
    await page.locator(button).first().click();
  await expect.poll(() => getTopSheet(page).locator('.title').textContent()).toBe(`Ответ от ${HOSTILE}`);
  expect([await page.locator('#evil, [onerror]').count(), await opened.jsonValue()]).toEqual([0, []]);
});

test('a thread keeps typed text, creates no reply twice and stays complete when loading a page fails', async () => {
  const place = await startOwnServer();
  const [anna, boris] = [await createMember(place, 'Anna'), await createMember(place, 'Boris')];
  const { id } = await boris.ask('/voice/community', { title: '', text: 'Вопрос', symbols: [] });
  const page = await openFeed(place, anna);
  const field = page.locator('.v-answer textarea');
  const caret = (): Promise<unknown> =>
    field.evaluate((own: HTMLTextAreaElement) => [own.value, own.selectionStart, document.activeElement === own]);
  const count = findPost(page, 'Вопрос').locator('[data-vthread]');
  await count.click();
  await field.waitFor();
  await getTopSheet(page).locator('[data-vmenu]').click();
  await clickInSheet(page, 'Ответить');

  const nothingIsKnown = async () => (await delayNextRequest(page, 'GET', /voice\/sent/))('lost');
  await nothingIsKnown();
  let end = await delayNextRequest(page, 'POST', /comments$/);
  await page.keyboard.type('раз');
  await clickInSheet(page, 'Отправить');
  end('lost');
  await waitForToast(page, 'Нет связи с сервером приложения');
  end = await delayNextRequest(page, 'POST', /comments$/);
  await clickInSheet(page, 'Отправить');
  await field.focus();
  await page.keyboard.type('два');
  await page.keyboard.press('ArrowLeft');
  end('answered');
  await expect.poll(caret).toEqual(['два', 2, true]);
  expect([await readReplies(page), await count.textContent()]).toEqual([['раз'], '1']);

  // The user signs out and in again, and the request for the replies fails.
  await boris.ask(`/voice/community/${id}/comments`, { text: 'три' });
  (await delayNextRequest(page, 'GET', /comments$/))('lost');
  await page.evaluate(() => QZ.server.signOut());
  await page.waitForSelector('[data-vracc]');
  const failed = page.waitForEvent('requestfailed', (request) => request.url().endsWith('comments'));
  await signInAgain(page, anna);
  await failed;
  expect([await caret(), await readReplies(page)]).toEqual([['два', 2, true], ['раз']]);

  // The reply is deleted on another device before the user deletes it here.
  await anna.ask(`/voice/community/${id}/comments/${await page.getAttribute('.v-reply', 'data-vrid')}/delete`, {});
  await page.click('[data-vrmenu]');
  await clickInSheet(page, 'Удалить ответ');
  await clickInSheet(page, 'Удалить');
  await waitForToast(page, 'Ответ удалён');
  await expect.poll(() => readReplies(page)).toEqual(['три']);

  // The server stores this reply, but its response is lost. The reply then arrives with the others, and the field is
  // emptied for the next one.
  await nothingIsKnown();
  end = await delayNextRequest(page, 'POST', /comments$/);
  await clickInSheet(page, 'Отправить');
  end('lost');
  await waitForToast(page, 'Нет связи с сервером приложения');
  await page.evaluate(() => QZ.server.signOut());
  await page.waitForSelector('[data-vracc]');
  await signInAgain(page, anna);
  await expect.poll(() => readReplies(page)).toEqual(['три', 'два']);
  await expect.poll(() => field.inputValue()).toBe('');
  await field.fill('четыре');
  await clickInSheet(page, 'Отправить');
  await expect.poll(() => readReplies(page)).toEqual(['три', 'два', 'четыре']);
});

test('a draft of a post survives a new sign-in', async () => {
  const place = await startOwnServer();
  const anna = await createMember(place, 'Anna');
  const page = await openFeed(place, anna);
  await page.click('[data-vcompose]');
  await page.fill('[name=text]', 'Долгая мысль');
  await page.evaluate(() => QZ.server.signOut());
  await clickInSheet(page, 'Опубликовать');
  await getTopSheet(page).getByText('Чтобы писать посты, нужен аккаунт').waitFor();
  await clickInSheet(page, 'Закрыть');
  await signInAgain(page, anna);
  await clickInSheet(page, 'Опубликовать');
  await findPost(page, 'Долгая мысль').waitFor();
  expect(await page.locator('.v-post', { hasText: 'Долгая мысль' }).count()).toBe(1);
});

test('the panel follows the chart’s coin, is there after a reload, and publishes an article with the chart', async () => {
  const place = await startOwnServer();
  const vera = await createMember(place, 'Vera');
  for (const text of ['Про эфир', 'Про биткоин']) await vera.ask('/voice/community', { title: '', text, symbols: [] });
  const page = await openWorkspace({ ...getMemberPageOptions(place, vera), width: 1280, height: 700 });
  const own = (): Promise<string[]> => page.locator('.v-panel .v-post:has-text("Vera") .v-text').allTextContents();
  await page.evaluate(() => QZ.term.open({ a: 'ETH' }));
  await page.click('[data-wmode="voice"]');
  await waitForCandles(page);
  await page.click('[data-vpwrite]');
  await page.waitForSelector('.pic-tiles img');
  expect(await page.inputValue('[name=tickers]')).toBe('ETH');
  await page.fill('[name=text]', 'Разбор');
  await clickInSheet(page, 'Опубликовать');
  await expect.poll(own).toEqual(['Разбор', 'Про эфир']);

  await page.evaluate(() => {
    const host = document.createElement('div');
    QZ.views['voice']?.render(host);
    QZ.views['voice']?.destroy();
    QZ.term.open({ a: 'BTC' }, { here: true });
  });
  await expect.poll(own).toEqual(['Про биткоин']);
  await page.click('[data-vpall]');
  await expect.poll(own).toEqual(['Разбор', 'Про биткоин', 'Про эфир']);
  expect(await page.evaluate(() => QZ.store.loadAux('qz-vpanel'))).toEqual({ tab: 'community', all: true });

  // After the sign-out, the user's own posts have the menu of another user's posts, with "Пожаловаться".
  const asked = page.waitForResponse(/voice\/community/);
  await page.evaluate(() => QZ.server.signOut());
  await asked;
  await page.locator('.v-panel .v-post', { hasText: 'Разбор' }).locator('[data-vmenu]').click();
  await getTopSheet(page).getByText('Пожаловаться').waitFor();
});
