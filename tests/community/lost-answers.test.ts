/** A line that is slow to say that the server has taken what was written, or that breaks before it does. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { press } from '../account/sign-in-steps';
import { ownServer } from '../settings/steps';
import { waitForToast } from '../toasts';
import { card, holdBack, member, visit } from './feed-steps';

const own = (page: Page) => page.locator('#view .v-post:has-text("Vera") .v-text').allTextContents();
const POST = /voice\/community$/;

/** From now on nothing reaches the server. The answered function mends the line. */
async function cut(page: Page): Promise<() => Promise<void>> {
  const all = /\/v1\//;
  await page.route(all, (route) => route.abort());
  return () => page.unroute(all);
}

test('a post whose answer was late or lost stands once, and the next one stands beside it', async () => {
  const place = await ownServer();
  const [vera, boris] = [await member(place, 'Vera'), await member(place, 'Boris')];
  const page = await visit(place, vera);
  const field = page.locator('.sheet [name=text]');
  const closed = () => field.waitFor({ state: 'detached' });
  const publish = () => press(page, 'Опубликовать');
  async function close(): Promise<void> {
    await press(page, 'Закрыть');
    await closed();
  }

  // Slow: the field is opened again before the answer.
  let end = await holdBack(page, 'POST', POST);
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

  // The answer alone is lost: the server is asked for it.
  end = await holdBack(page, 'POST', POST);
  await page.click('[data-vcompose]');
  await field.fill('Третий');
  await publish();
  end('lost');
  await closed();
  await expect.poll(() => own(page)).toEqual(['Третий', 'Второй', 'Первый']);

  // The line breaks with it. Others answer meanwhile, and the field is opened again once it is back.
  end = await holdBack(page, 'POST', POST);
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
  await page.click('[data-vcompose]');
  await waitForToast(page, 'Опубликовано: Четвёртый');
  expect(await field.inputValue()).toBe('');

  // It never arrived, and is corrected.
  mend = await cut(page);
  await field.fill('Пятый, с ашибкой');
  await publish();
  await waitForToast(page, 'Нет связи с сервером приложения');
  await mend();
  await field.fill('Пятый, без ошибки');
  await publish();
  await closed();

  // Another text in the open field, while nobody knows of the first: its writer hears of that one before this one goes out.
  end = await holdBack(page, 'POST', POST);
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
  expect(await card(page, 'Четвёртый').locator('[data-vthread]').textContent()).toBe('1');
  expect((await boris.list('/voice/community')).slice(0, 7).map(({ text }) => text)).toEqual(all);
});
