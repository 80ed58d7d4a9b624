/** A feed that nobody touches, while others write. */
import { expect, test } from 'vitest';
import { ownServer } from '../settings/steps';
import { card, member, visit } from './feed-steps';

test('a feed that stays open shows what is new and how old the rest is, and the reader keeps his place', async () => {
  const place = await ownServer();
  const [anna, boris] = [await member(place, 'Anna'), await member(place, 'Boris')];
  for (let n = 0; n < 12; n++) await anna.ask('/voice/community', { text: `Старый ${n} ${'слово '.repeat(60)}` });
  const page = await visit(place, boris);
  const read = card(page, 'Старый 6');
  await read.scrollIntoViewIfNeeded();
  const before = await read.boundingBox();
  await anna.ask('/voice/community', { text: 'Новый пост' });

  // Fourteen hours of sleep: the page's clock jumps, and its next look finds that it's time.
  await page.evaluate(() => {
    const now = Date.now;
    Date.now = () => now() + 14 * 3_600_000;
  });
  await card(page, 'Новый пост').waitFor({ state: 'attached' });
  expect(await read.locator('.v-head .v-time').textContent()).toBe('14 ч назад');
  expect(Math.abs(((await read.boundingBox())?.y ?? 0) - (before?.y ?? 0))).toBeLessThan(2);
});
