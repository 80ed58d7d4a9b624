/** Drafts: unfinished texts are restored after the page was closed. */
import { expect, test } from 'vitest';
import { runAdminCommand } from '../../server/admin/commands';
import type { Namespace } from '../../src/foundation/qz';
import { createRandomEmail } from '../test-accounts';
import { clickInSheet } from '../account/sign-in-steps';
import { openFileDialog } from '../file-dialog';
import { startOwnServer } from '../settings/settings-steps';
import { findPost, createMember, openFeed } from './feed-steps';
import { createPhonePhoto } from './phone-photo';

declare const QZ: Required<Namespace>;

test('drafts survive a closed page, each in its own place, and only their author sees them', async () => {
  const mail = createRandomEmail();
  const place = await startOwnServer({}, { admins: [mail] });
  const [anna, boris] = [await createMember(place, 'Anna', mail), await createMember(place, 'Boris')];
  for (const text of ['Первый', 'Второй']) await boris.ask('/voice/community', { title: '', text, symbols: [] });
  runAdminCommand({ dataDir: place.dataDir, simulated: true }, ['ban', 'Boris', '7', 'реклама']);
  const page = await openFeed(place, anna);

  const forms = {
    post: [() => page.click('[data-vcompose]'), '.sheet [name=text]'],
    reply: [() => findPost(page, 'Первый').locator('[data-vthread]').click(), '.v-answer textarea'],
    otherReply: [() => findPost(page, 'Второй').locator('[data-vthread]').click(), '.v-answer textarea'],
    message: [() => page.evaluate(() => QZ.forms.supportForm?.()), '.support [name=text]'],
    task: [() => page.evaluate(() => void QZ.lib.taskSheet({ id: 'a', title: 'A' })), '.lib-form textarea'],
    appeal: [() => page.evaluate(() => void QZ.profile.appealSheet()), '.pv-stack textarea'],
  } as const;
  const turnTo = async (name: keyof typeof forms) => {
    const [open, field] = forms[name];
    await open();
    return page.locator(field);
  };
  /** Reloads the page, signed in as the given member, and opens the feed. Only stored drafts survive this. */
  async function comeBack({ token, user, key } = anna): Promise<void> {
    const account = JSON.stringify({ token, user, key });
    await page.evaluate((text) => localStorage.setItem('qz-aux-qz-account', text), account);
    await page.reload();
    await page.click('[data-vtab="community"]');
    await findPost(page, 'Первый').waitFor();
    await page.waitForFunction(() => QZ.server.featuresNow());
  }

  const close = () => page.evaluate(() => QZ.ui.closeTopSheet());
  async function found(name: keyof typeof forms): Promise<string> {
    const text = await (await turnTo(name)).inputValue();
    await close();
    return text;
  }

  for (const name of ['reply', 'message', 'task'] as const) {
    await (await turnTo(name)).fill(`Начало: ${name}`);
    await close();
  }
  // This text is still being edited when the page is closed.
  await (await turnTo('post')).fill('Начало: post');
  const dialog = await openFileDialog(page, () => clickInSheet(page, 'Добавить'));
  await dialog.setFiles({ name: 'photo.jpg', mimeType: 'image/jpeg', buffer: await createPhonePhoto(page) });
  await page.waitForFunction(async () => (await QZ.store.bigNames('qz-unsent-')).length > 0);
  await comeBack();
  for (const name of ['reply', 'message', 'task'] as const) expect(await found(name)).toBe(`Начало: ${name}`);
  expect([await found('otherReply'), await found('post')]).toEqual(['', 'Начало: post']);
  await turnTo('post');
  await page.waitForSelector('.pic-tiles img');

  await comeBack(boris);
  for (const name of ['reply', 'message', 'post'] as const) expect([name, await found(name)]).toEqual([name, '']);
  await (await turnTo('appeal')).fill('Начало: appeal');
  await comeBack(boris);
  const appeal = await turnTo('appeal');
  await expect.poll(() => appeal.inputValue()).toBe('Начало: appeal');

  await comeBack();
  await turnTo('reply');
  await clickInSheet(page, 'Отправить');
  await page.locator('.v-reply', { hasText: 'Начало: reply' }).waitFor();
  await comeBack();
  expect(await found('reply')).toBe('');
});
