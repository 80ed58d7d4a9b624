/**
 * After a new operation the overview is only updated in place. It must show the same as if it were drawn completely.
 */
import { expect, test } from 'vitest';
import { addAsset } from '../../src/diary/document/assets';
import { createEmptyDiary } from '../../src/diary/document/document';
import type { NewOperation } from '../../src/diary/types';
import { addDays, getToday } from '../../src/foundation/time/days';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { freezePrices } from '../freeze-prices';

declare const QZ: Required<Namespace>;

const ago = (days: number): string => addDays(getToday(), -days);

test('after any operation the updated overview equals a newly drawn one', async () => {
  const doc = createEmptyDiary();
  addAsset(doc, { id: 'USDT', ticker: 'USDT', kind: 'cash', cat: 'Валютный фонд' });
  for (const id of ['BTC', 'ETH']) addAsset(doc, { id, ticker: id, sym: `${id}USDT`, cat: id });
  doc.ops.push({ id: 'first', d: ago(3), t: 1, type: 'deposit', asset: 'USDT', qty: 50_000, price: 1 });
  // The whole page is visible, because parts outside the window are updated only when they become visible.
  const page = await openInBrowser({
    height: 3000,
    storage: { 'qz-diary-db': doc },
    globals: { QZ_LOW_GPU: true },
    reducedMotion: true,
  });
  await page.getByText('Общая стоимость портфеля').waitFor();
  const openDays = (): Promise<number> =>
    page.evaluate(() => QZ.engine.missingDays().length + QZ.engine.missingCloses().length);
  await expect.poll(openDays).toBe(0);
  // Prices are frozen, so that from now on only new operations change the page.
  await freezePrices(page);

  const screen = page.locator('#view');
  // Waits for the next frame, in which the ring is drawn. The chart isn't read, because it updates its last candle a
  // moment later.
  const read = async (): Promise<string> => {
    await page.evaluate(() => new Promise(requestAnimationFrame));
    const cards = screen.locator('#ov-kpis, #ov-assets-card, #ov-struct-card, #ov-ops-card');
    return (await cards.allInnerTexts()).join('\n');
  };
  const entries: NewOperation[] = [
    { d: ago(0), type: 'buy', asset: 'BTC', qty: 0.2, price: 90_000, fund: 'USDT' },
    { d: ago(2), type: 'buy', asset: 'ETH', qty: 2, price: 3000, fund: 'USDT' },
    { d: ago(0), type: 'sell', asset: 'BTC', qty: 0.2, price: 91_000, fund: 'USDT' },
  ];
  for (const entry of entries) {
    const isUpdatedInPlace = await page.evaluate(async (op) => {
      const cards = document.querySelector('#ov-kpis');
      QZ.engine.addOp(op);
      const saved = QZ.app.afterDataChange();
      // Drawing the page again would have replaced the element.
      const isSameElement = cards?.isConnected;
      await saved;
      await QZ.app.tick(true);
      return isSameElement;
    }, entry);
    expect(isUpdatedInPlace).toBe(true);
    await expect.poll(openDays).toBe(0);
    await page.evaluate(() => QZ.app.refreshLive());
    const followed = await read();
    expect(followed).toContain(entry.asset);
    await page.evaluate(() => QZ.app.rerender());
    expect(await read()).toBe(followed);
  }
});
