/** A feed that stays open while other members write. */
import { expect, test } from 'vitest';
import { startOwnServer } from '../settings/settings-steps';
import { findPost, createMember, openFeed } from './feed-steps';

test('a feed that stays open shows new posts and the age of the others, and keeps its scroll position', async () => {
  const place = await startOwnServer();
  const [anna, boris] = [await createMember(place, 'Anna'), await createMember(place, 'Boris')];
  for (let n = 0; n < 12; n++) await anna.ask('/voice/community', { text: `Старый ${n} ${'слово '.repeat(60)}` });
  const page = await openFeed(place, boris);
  const read = findPost(page, 'Старый 6');
  await read.scrollIntoViewIfNeeded();
  const before = await read.boundingBox();
  await anna.ask('/voice/community', { text: 'Новый пост' });

  // Simulates a device that has slept for fourteen hours. The page's clock jumps, and the app notices this at its next
  // check.
  await page.evaluate(() => {
    const now = Date.now;
    Date.now = () => now() + 14 * 3_600_000;
  });
  await findPost(page, 'Новый пост').waitFor({ state: 'attached' });
  expect(await read.locator('.v-head .v-time').textContent()).toBe('14 ч назад');
  expect(Math.abs(((await read.boundingBox())?.y ?? 0) - (before?.y ?? 0))).toBeLessThan(2);
});
