/** Posts whose response arrives late or never, although the server has stored them. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { clickInSheet } from '../account/sign-in-steps';
import { startOwnServer } from '../settings/settings-steps';
import { waitForToast } from '../toasts';
import { findPost, delayNextRequest, createMember, openFeed } from './feed-steps';

const own = (page: Page) => page.locator('#view .v-post:has-text("Vera") .v-text').allTextContents();
const POST = /voice\/community$/;

/** Blocks all requests to the app's server. The returned function allows them again. */
async function cut(page: Page): Promise<() => Promise<void>> {
  const all = /\/v1\//;
  await page.route(all, (route) => route.abort());
  return () => page.unroute(all);
}

test('a post whose response was late or lost is published once, and so is the next one', async () => {
  const place = await startOwnServer();
  const [vera, boris] = [await createMember(place, 'Vera'), await createMember(place, 'Boris')];
  const page = await openFeed(place, vera);
  const field = page.locator('.sheet [name=text]');
  const closed = () => field.waitFor({ state: 'detached' });
  const publish = () => clickInSheet(page, 'Опубликовать');
  async function close(): Promise<void> {
    await clickInSheet(page, 'Закрыть');
    await closed();
  }

  // The response is slow, and the form is opened again before it arrives.
  let end = await delayNextRequest(page, 'POST', POST);
  await page.click('[data-vcompose]');
  await field.fill('Первый');
  await publish();
  await close();
  await page.click('[data-vcompose]');
  end('answered');
  await expect.poll(() => field.inputValue()).toBe('');
  await field.fill('Второй');
  await publish();
  await closed();
  await expect.poll(() => own(page)).toEqual(['Второй', 'Первый']);

  // Only the response is lost, so the app asks the server whether the post exists.
  end = await delayNextRequest(page, 'POST', POST);
  await page.click('[data-vcompose]');
  await field.fill('Третий');
  await publish();
  end('lost');
  await closed();
  await expect.poll(() => own(page)).toEqual(['Третий', 'Второй', 'Первый']);

  // The server stores the post, but then the connection fails completely, so the form keeps the text. Once there is a
  // connection again, the app finds the post, although somebody has replied to it.
  end = await delayNextRequest(page, 'POST', POST);
  await page.click('[data-vcompose]');
  await field.fill('Четвёртый');
  await publish();
  await expect.poll(async () => (await boris.list('/voice/community'))[0]?.text).toBe('Четвёртый');
  let mend = await cut(page);
  end('lost');
  await waitForToast(page, 'Нет связи с сервером приложения');
  await close();
  await page.click('[data-vcompose]');
  expect(await field.inputValue()).toBe('Четвёртый');
  await close();
  await mend();
  const [fourth] = await boris.list('/voice/community');
  await boris.ask(`/voice/community/${fourth?.id}/comments`, { text: 'Верно' });
  // If the server needs some seconds to find the post, the form opens with its text, and is opened again.
  const reopen = async (): Promise<string> => {
    await page.click('[data-vcompose]');
    const text = await field.inputValue();
    if (text) await close();
    return text;
  };
  await expect.poll(reopen).toBe('');
  await waitForToast(page, 'Опубликовано: Четвёртый');

  // The post never reached the server and is corrected before it is sent again.
  mend = await cut(page);
  await field.fill('Пятый, с ашибкой');
  await publish();
  await waitForToast(page, 'Нет связи с сервером приложения');
  await mend();
  await field.fill('Пятый, без ошибки');
  await publish();
  await closed();

  // The user writes another text while the result of the first is unknown. The app reports the first post before it
  // sends the second.
  end = await delayNextRequest(page, 'POST', POST);
  await page.click('[data-vcompose]');
  await field.fill('Шестой');
  await publish();
  await expect.poll(async () => (await boris.list('/voice/community'))[0]?.text).toBe('Шестой');
  mend = await cut(page);
  end('lost');
  await expect.poll(() => page.locator('.sheet .btn.primary').isEnabled()).toBe(true);
  await mend();
  await field.fill('Седьмой');
  await publish();
  await waitForToast(page, 'Опубликовано: Шестой');
  expect(await field.inputValue()).toBe('Седьмой');
  await publish();
  await closed();
  const all = ['Седьмой', 'Шестой', 'Пятый, без ошибки', 'Четвёртый', 'Третий', 'Второй', 'Первый'];
  await expect.poll(() => own(page)).toEqual(all);
  expect(await findPost(page, 'Четвёртый').locator('[data-vthread]').textContent()).toBe('1');
  expect((await boris.list('/voice/community')).slice(0, 7).map(({ text }) => text)).toEqual(all);
});
