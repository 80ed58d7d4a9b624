/** Selling a coin and sharing the card of that trade. */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { createDiary, createOperation } from '../../src/diary/fixture';
import type { Namespace } from '../../src/foundation/qz';
import { type PageOptions, openInBrowser } from '../open-in-browser';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;
/** The texts of the page's toasts. */
declare const told: string[];

const bought = createOperation('2024-03-01', 'buy', { asset: 'BTC', qty: 0.5, price: 50_000, fund: 'ext' });
const sold = createOperation('2024-03-05', 'sell', {
  asset: 'BTC',
  qty: 0.125,
  price: 60_000,
  time: '14:30',
  fund: 'ext',
});

async function holding(look: PageOptions, ops = [bought, sold]): Promise<Page> {
  const page = await openInBrowser({ reducedMotion: true, globals: { QZ_NO_START: true, QZ_NO_TOUR: true }, ...look });
  const doc = createDiary({ ops });
  Object.assign(doc.settings, { setup: 'done', lang: 'ru' });
  await page.evaluate((stored) => {
    QZ.engine.set(stored);
    return QZ.app.afterDataChange();
  }, doc);
  return page;
}

const press = (page: Page, name: string): Promise<void> =>
  page.getByRole('button', { name, exact: true }).last().click();
/** Returns the height of a PNG image in pixels, which is stored in the file's header. */
const heightOf = (png: Buffer): number => png.readUInt32BE(20);

it('a new sale opens its card, and the checkboxes decide what is shared', async () => {
  const page = await holding({ host: 'android', width: 390 }, [bought]);
  const shared: string[][] = [];
  await page.exposeFunction('noteShared', (args: string[]) => shared.push(args));
  await page.evaluate(() => {
    const { call } = QZ.native;
    const { noteShared } = globalThis as unknown as { noteShared(args: unknown[]): void };
    QZ.native.call = (name, ...args) => (name === 'shareFile' && noteShared(args), call(name, ...args));
    QZ.forms.opForm?.('sell', null, { asset: 'BTC', qty: 0.125, price: 60_000, d: '2024-03-05', time: '14:30' });
  });
  await press(page, 'Добавить');
  await page.locator('img#trade-card.ready').waitFor();

  async function share(): Promise<unknown[]> {
    await press(page, 'Поделиться');
    await expect.poll(() => shared.length).toBe(1);
    const [name, , png = '', text] = shared.pop() ?? [];
    return [name, heightOf(Buffer.from(png, 'base64')), text?.replaceAll('\u00a0', ' ')];
  }
  const file = 'Jovimar-sell-BTC-2024-03-05-1430.png';
  expect(await share()).toEqual([file, 984, 'Продажа BTC × 60 000,00 $ · Результат +20,00%']);

  await page.getByLabel('Показать, на сколько куплено ($)').check();
  const withCost = [file, 1158, 'Продажа 0,125 BTC × 60 000,00 $ · Результат +20,00%'];
  expect(await share()).toEqual(withCost);

  await page.evaluate(() => {
    QZ.card.draw = () => {
      throw new Error('out of memory');
    };
  });
  const earned = page.getByLabel('Показать, сколько заработано ($)');
  await earned.click();
  await waitForToast(page, 'Не удалось обновить карточку');
  expect(await earned.isChecked()).toBe(false);
  expect(await page.evaluate(() => QZ.forms.cardShow?.())).toEqual({ cost: true, pnl: false });
  expect(await share()).toEqual(withCost);
});

it('a browser saves a whole card when none of its pictures comes, in every scene', async () => {
  const page = await holding({ expected: /Failed to load/ });
  await page.route(/\/img\/|\.woff2/, (route) => route.abort());
  const warnings: string[] = [];
  page.on('console', (message) => void (message.type() === 'warning' && warnings.push(message.text())));
  await page.evaluate((id) => {
    const data = QZ.forms.tradeCardData?.(id);
    for (const { id: skin } of QZ.app.SKINS) {
      QZ.app.setSkin(skin);
      for (const pnl of [1, -1]) if (data?.res) QZ.card.draw({ ...data, res: { ...data.res, pnl, pct: pnl } });
    }
    QZ.forms.opForm?.(null, id);
  }, sold.id);
  await press(page, 'Карточка');
  await page.locator('#trade-card.ready').waitFor();
  const [download] = await Promise.all([page.waitForEvent('download'), press(page, 'Поделиться')]);
  expect(download.suggestedFilename()).toBe('Jovimar-sell-BTC-2024-03-05-1430.png');
  await waitForToast(page, 'Карточка сохранена');
  expect(warnings.filter((text) => /Error/.test(text))).toEqual([]);
});

it("a browser's share dialog opens once and closes without a message; the checkboxes stay visible in a low window", async () => {
  const page = await holding({ width: 1000, height: 560 });
  const shares = await page.evaluateHandle((id) => {
    const cancels: (() => void)[] = [];
    navigator.canShare = () => true;
    navigator.share = () => new Promise((_, fail) => cancels.push(() => fail(new DOMException('', 'AbortError'))));
    QZ.forms.tradeCard?.(id);
    return cancels;
  }, sold.id);
  await page.locator('img#trade-card.ready').waitFor();
  expect(await page.$eval('.card-sheet .sheet-body', (body) => body.scrollHeight - body.clientHeight)).toBe(0);

  await page.getByRole('button', { name: 'Поделиться' }).dblclick();
  expect(await shares.evaluate((cancels) => cancels.map((cancel) => cancel()).length)).toBe(1);
  await press(page, 'Поделиться');
  expect(await shares.evaluate((cancels) => cancels.length)).toBe(2);
  expect(await page.locator('.toast.err').count()).toBe(0);
});

it('the Windows program copies a card and saves it where the person says', async () => {
  const page = await holding({ host: 'windows' });
  await page.evaluate((id) => void QZ.forms.tradeCard?.(id), sold.id);
  await press(page, 'Копировать');
  await waitForToast(page, 'Карточка скопирована');
  await press(page, 'Сохранить');
  await expect.poll(() => page.evaluate(() => told.at(-1))).toMatch(/^Карточка сохранена: C:.*-1430\.png$/);
});

it('an empty logo gives way to the next source', async () => {
  const page = await holding({});
  let first: string | undefined;
  await page.route(
    (url) => !url.href.startsWith(new URL(page.url()).origin) && /\.(?:png|svg)$/.test(url.pathname),
    (route) => {
      if (route.request().resourceType() !== 'fetch') return route.fallback();
      const url = route.request().url();
      const picture = url === (first ??= url) ? '' : '<path d="M0 0h9v9H0z"/>';
      return route.fulfill({
        contentType: 'image/svg+xml',
        headers: { 'access-control-allow-origin': '*' },
        body: `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9">${picture}</svg>`,
      });
    },
  );
  const logo = () =>
    page.evaluate(async (id) => {
      const data = QZ.forms.tradeCardData?.(id);
      const coin = data && (await QZ.forms.tradeCardCoin?.(data));
      return coin instanceof HTMLImageElement ? atob(coin.src.split(',')[1] ?? '') : '';
    }, sold.id);
  // A logo that arrived too late for one card is used for the next one, so the card is created repeatedly.
  await expect.poll(logo).toContain('<path');
});
