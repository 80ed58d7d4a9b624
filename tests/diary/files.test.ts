/** Exporting and restoring a backup, and exporting a workbook for a period. */
import { buffer as bytesOf } from 'node:stream/consumers';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { BackupObject } from '../../src/account/merge/backup-data';
import { createEdgeCaseDiary, readWithExcelJs } from '../../src/excel/fixture';
import type { Namespace } from '../../src/foundation/qz';
import { openInBrowser } from '../open-in-browser';
import { openFileDialog } from '../file-dialog';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const press = (page: Page, text: string): Promise<void> =>
  page.locator('.sheet.show button', { hasText: text }).first().click();

/** Creates two portfolios: one with six closed days, which is open at the end, and one with 20 USDT. */
async function fill(page: Page): Promise<void> {
  const db = createEdgeCaseDiary();
  db.ops.splice(-2);
  // The days are moved close to today, because otherwise the app would begin to close all days since then.
  const moved = JSON.stringify(db).replace(/2024-03-0(\d)/g, (_, day: string) =>
    new Date(Date.now() - (7 - Number(day)) * 86_400_000).toISOString().slice(0, 10),
  );
  await page.evaluate(async (text) => {
    const doc = JSON.parse(text);
    Object.assign(doc.settings, { setup: 'done', lang: 'ru' });
    await QZ.forms.applyBackup?.(doc);
    await QZ.pf.create('Долгосрок');
    QZ.engine.ensureBuiltin('USDT');
    QZ.engine.addOp({ d: QZ.util.today(), type: 'deposit', asset: 'USDT', qty: 20 });
    await QZ.app.afterDataChange();
    await QZ.pf.switchTo('main');
  }, moved);
}

/** Returns the names and operations of all portfolios, and the daily values of the open one. */
const held = (page: Page) =>
  page.evaluate(() => ({
    open: QZ.pf.entry(QZ.pf.current())?.name,
    ops: QZ.engine.get()?.ops,
    days: QZ.engine.views().map(({ d, usd, pnl }) => [d, usd, pnl]),
    others: QZ.pf.others().map(({ name, db }) => [name, db.ops]),
  }));

async function dataSheet(page: Page): Promise<void> {
  await page.locator('#side-menu-btn, #menu-btn').locator('visible=true').click();
  await page.locator('.drawer.show button', { hasText: 'Экспорт и импорт' }).click();
}

async function saved(page: Page, button: string): Promise<{ name: string; bytes: Buffer }> {
  const [download] = await Promise.all([page.waitForEvent('download'), press(page, button)]);
  return { name: download.suggestedFilename(), bytes: await bytesOf(await download.createReadStream()) };
}

async function pick(page: Page, content: Buffer | object, ask?: () => Promise<unknown>): Promise<void> {
  const asking = ask ?? (() => page.evaluate(() => void QZ.forms.restoreBackup?.()));
  const dialog = await openFileDialog(page, asking);
  const buffer = Buffer.isBuffer(content) ? content : Buffer.from(JSON.stringify(content));
  await dialog.setFiles({ name: 'copy.json', mimeType: 'application/json', buffer });
}

async function agree(page: Page): Promise<string> {
  const question = await page.locator('.confirm-sheet.show .sub').innerText();
  await page.locator('.confirm-sheet.show .btn.primary').click();
  await page.locator('.confirm-sheet').waitFor({ state: 'detached' });
  return question;
}

test('a backup brings every portfolio into a fresh browser, and a bad file changes nothing', async () => {
  const old = await openInBrowser({ reducedMotion: true });
  await fill(old);
  await old.evaluate(() => void Object.assign(QZ.engine.get()?.settings ?? {}, { server: { device: 'old' } }));
  await dataSheet(old);
  const { name, bytes } = await saved(old, 'Резервная копия');
  await waitForToast(old, 'Резервная копия сохранена');
  const copy = JSON.parse(bytes.toString()) as Required<BackupObject>;
  const before = await held(old);
  expect(name).toMatch(/^Jovimar-копия-\d{4}-\d\d-\d\d\.json$/);
  expect(Object.keys(copy)).toEqual(['app', 'version', 'exportedAt', 'closes', 'db', 'portfolios']);
  expect(copy.db.settings).not.toHaveProperty('server');
  expect(await old.locator('#backup-text').innerText()).toMatch(/\d\d:\d\d/);
  await old.close();

  const page = await openInBrowser({ reducedMotion: true });
  await page.evaluate(async () => {
    Object.assign(QZ.engine.get()?.settings ?? {}, { setup: 'done', server: { device: 'new' } });
    await QZ.app.afterDataChange();
  });
  await pick(page, bytes, () => page.locator('#view button', { hasText: 'Восстановить копию' }).click());
  expect(await agree(page)).toMatch(/\(6 дней, 6 операций\)\. В копии ещё портфели: 1 —/);
  await waitForToast(page, 'Данные восстановлены');
  expect(await held(page)).toEqual(before);
  await page.reload();
  await page.waitForSelector('#view[data-view]');
  expect(await held(page)).toEqual(before);
  expect(await page.evaluate(() => QZ.engine.get()?.settings.server)).toMatchObject({
    device: 'new',
    lastBackup: Date.parse(copy.exportedAt),
  });
  expect(await page.locator('#backup-text').innerText()).toMatch(/\d\d:\d\d/);

  await pick(page, Buffer.from('{"days":[],"assets":[],"note":"\xff"}', 'latin1'));
  await waitForToast(page, 'Файл не похож на резервную копию');
  await pick(page, { ...copy, db: { ...copy.db, ops: [{ d: 'вчера', type: 'buy' }] } });
  await waitForToast(page, 'Неверный формат резервной копии');
  await pick(page, { ...copy, exportedAt: 'когда-то', portfolios: copy.portfolios.map((one) => ({ ...one, db: 5 })) });
  expect(await agree(page)).toBe('Текущие данные будут заменены копией от — (6 дней, 6 операций).');
  await waitForToast(page, 'В копии повреждены портфели: Долгосрок');
  expect(await held(page)).toEqual(before);

  // A backup of a single portfolio replaces the open one, whichever portfolio it was made from.
  await page.evaluate((id) => QZ.pf.switchTo(id), copy.portfolios[0]?.id ?? '');
  await pick(page, { ...copy.db, ops: [] });
  expect(await agree(page)).toContain('Будет заменён открытый портфель «Долгосрок»');
  await expect
    .poll(() => held(page))
    .toMatchObject({ open: 'Долгосрок', ops: [], others: [[before.open, before.ops]] });
});

test('in a host, a backup of an open sum comes back once the device writes it, and a lost file is named', async () => {
  const page = await openInBrowser({ host: 'android', reducedMotion: true });
  await fill(page);
  await page.evaluate(async () => {
    const { forms, pf, store } = QZ;
    store.saveFile = (name, _, bytes) => {
      store.openFiles = () => Promise.resolve([{ name, bytes }]);
      return Promise.resolve({ ok: true });
    };
    pf.create('Вместе', { sum: pf.list().map(({ id }) => id) });
    await forms.backup?.();
    pf.switchTo('main');
    await forms.applyBackup?.({ days: [], assets: [], schema: 3 });
  });
  const emptied = await held(page);
  const restore = async (refused: string): Promise<string> => {
    await page.evaluate((refused) => {
      const { QZAndroid: host } = globalThis as unknown as { QZAndroid: Record<string, unknown> };
      host['writeFile'] = (name: string, text: string) => {
        if (name !== refused) localStorage.setItem(`host:${name}`, text);
        return name !== refused;
      };
      void QZ.forms.restoreBackup?.();
    }, refused);
    return agree(page);
  };
  await restore('qz-diary.json');
  await waitForToast(page, 'Не удалось сохранить портфель');
  expect(await held(page)).toEqual(emptied);

  expect(await restore('')).toContain('(6 дней, 7 операций)');
  await waitForToast(page, 'Данные восстановлены');
  expect(await held(page)).toMatchObject({ open: 'Вместе', ops: { length: 7 } });

  await page.evaluate(() => {
    localStorage.removeItem('host:pf-main.json');
    return QZ.forms.backup?.();
  });
  await waitForToast(page, 'Копия сохранена не полностью. Не удалось прочитать портфели: Основной');
});

test('a copy from the account leaves the person where they are, and only comes while it is wanted', async () => {
  const page = await openInBrowser({ reducedMotion: true });
  await fill(page);
  const outcome = await page.evaluate(async () => {
    const { forms, engine, pf, app } = QZ;
    const copy = { db: { ...structuredClone(pf.others()[0]?.db), pfId: 'main' } };
    copy.db.settings = structuredClone(engine.get()?.settings);
    app.go('operations');
    const frame = document.querySelector('.topbar');
    const refused = [await forms.applyBackup?.(copy, { cloud: true, guard: () => false }), pf.count()];
    let asked = 0;
    const late = await forms.applyBackup?.(copy, { cloud: true, live: true, guard: () => asked++ === 0 });
    return { refused, late, count: pf.count(), usd: app.live?.usd, view: app.view, stands: frame?.isConnected };
  });
  expect(outcome).toEqual({ refused: [false, 2], late: false, count: 1, usd: 20, view: 'operations', stands: true });
});

test('a period is chosen and saved as a workbook whose every part is sound XML', async () => {
  const page = await openInBrowser({ width: 390, reducedMotion: true, expected: /^export/ });
  await fill(page);
  await dataSheet(page);
  await press(page, 'Экспорт в Excel');
  const [from, to] = [page.locator('input[name=from]'), page.locator('input[name=to]')];
  await to.fill('2020-01-31');
  await press(page, 'Экспортировать');
  await waitForToast(page, 'Проверьте даты');
  await from.fill('2020-01-01');
  expect(await page.locator('.export-file output').innerText()).toBe('1.Инвестиции (январь 2020).xlsx');
  await press(page, 'Экспортировать');
  await waitForToast(page, 'Ошибка экспорта: Нет данных за выбранный период');

  await press(page, 'Всё время');
  await page.locator('[data-today]').click();
  const { name, bytes } = await saved(page, 'Экспортировать');
  await waitForToast(page, `Сохранено: ${name}`);
  const workbook = await readWithExcelJs(new Uint8Array(bytes));
  // The sheet has two header rows, six closed days and the row of totals.
  expect(workbook.getWorksheet('Общая динамика')?.rowCount).toBe(9);
  const parts = await page.evaluate(
    (file) =>
      [...QZ.zip.read(Uint8Array.from(file)).files].map(([path, entry]) => {
        const part = new DOMParser().parseFromString(QZ.util.utf8Decode(entry.read()), 'application/xml');
        return { path, fault: part.querySelector('parsererror')?.textContent };
      }),
    [...bytes],
  );
  expect(parts.filter(({ fault }) => fault)).toEqual([]);
  expect(parts.filter(({ path }) => path.startsWith('xl/charts/'))).toHaveLength(4);

  const picked = page.evaluate(
    () => new Promise((tell) => QZ.forms.periodPicker?.(null, null, (...days) => tell(days))),
  );
  await press(page, '3 месяца');
  await press(page, 'Применить');
  expect(await picked).toEqual(await page.evaluate(() => [QZ.engine.firstDate(), QZ.util.today()]));
});
