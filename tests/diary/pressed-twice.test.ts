/** A double click where a single one is enough must not click anything that has appeared after the first click. */
import type { CDPSession, Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { loadSampleDiary } from '../whole/sample-diary';

declare const QZ: Required<Namespace>;

/**
 * Clicks or taps a button twice. The second press is sent after the page has handled the first, with a timestamp `gap`
 * seconds later. So the page measures the same interval on a slow machine.
 */
async function pressTwice(device: CDPSession, button: Locator, byFinger: boolean, gap: number): Promise<void> {
  await button.click({ trial: true });
  const box = (await button.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  const at = { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  const began = Date.now() / 1000;
  for (const clickCount of [1, 2]) {
    const timestamp = began + (clickCount - 1) * gap;
    if (byFinger) {
      await device.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [at], timestamp });
      await device.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp });
    } else {
      for (const type of ['mousePressed', 'mouseReleased'] as const)
        await device.send('Input.dispatchMouseEvent', { type, ...at, button: 'left', clickCount, timestamp });
    }
    await button.page().waitForTimeout(1000 * gap);
  }
}

/** Returns the open page, the title of the top sheet, and the data that a second click must not change. */
const left = (page: Page): Promise<unknown> =>
  page.evaluate(() => {
    const { ops, categories, stakes } = QZ.engine.get() ?? {};
    const titles = [...document.querySelectorAll('.sheet.show .title')].map((title) => title.textContent);
    return [QZ.app.view, titles.at(-1), JSON.stringify([ops, categories, stakes])];
  });

const PRESSED: [button: string, open: () => unknown, question?: string][] = [
  ['.sheet-foot .danger', () => QZ.forms.assetForm?.('SOL'), 'Удалить SOL?'],
  ['.sheet-foot .danger', () => QZ.forms.categoryEditor?.('Основные монеты'), 'Удалить категорию «Основные монеты»?'],
  ['.sheet-foot .danger', () => QZ.forms.opForm?.(null, 'sale'), 'Удалить операцию?'],
  ['[data-delete="3"]', () => QZ.forms.categoriesEditor?.(), 'Удалить категорию «Золото»?'],
  ['.sheet-foot .primary', () => QZ.staking.detail('stake'), 'Завершить стейкинг?'],
  // On a phone, the navigation bar lies under this button.
  ['.sheet-foot .primary', () => QZ.forms.assetForm?.('SOL')],
];

test.each([
  [390, 0.25],
  [390, 0.75],
  [1440, 0.25],
])('at %i px two presses, %d s apart, ask and answer nothing', async (width, gap) => {
  const page = await openInBrowser({ width, height: 780, reducedMotion: true, globals: { QZ_NO_START: true } });
  await loadSampleDiary(page);
  const device = await page.context().newCDPSession(page);
  const [view, , diary] = (await left(page)) as unknown[];
  for (const [button, ask, question] of PRESSED) {
    // After saving, a second click that comes this late may be intended, so it isn't checked.
    if (!question && gap > 0.5) continue;
    await page.evaluate(ask);
    await pressTwice(device, page.locator(button), width < 600, gap);
    // A sheet gets its class `show` two frames after it was opened, which takes longer on a busy machine.
    await expect.poll(() => left(page)).toEqual([view, question, diary]);
    await page.evaluate(() => {
      while (QZ.ui.closeTopSheet());
      // Simulates a click elsewhere, as the user makes one before the next form is opened.
      document.body.dispatchEvent(new MouseEvent('click', { detail: 1 }));
    });
    await page.waitForSelector('.sheet', { state: 'detached' });
  }
});
