/**
 * Tests the whole app with the real server in one long run, from the first start to a second device and a restored
 * backup.
 */
import { buffer as bytesOf } from 'node:stream/consumers';
import type { Locator, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { PASSWORD, clickInSheet, getTopSheet, waitForSheetText, fillFields } from '../account/sign-in-steps';
import { openInBrowser } from '../open-in-browser';
import { openFileDialog } from '../file-dialog';
import { getLastCode } from '../sent-emails';
import { startOwnServer } from '../settings/settings-steps';
import { getButton, waitForCandles } from '../workspace/workspace-steps';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const MAIL = 'vera@mail.example';
const POST = 'Первая неделя с дневником';

async function pressIn(within: Locator, ...names: (string | RegExp)[]): Promise<void> {
  for (const name of names) await within.getByRole('button', { name, exact: true }).first().click();
}

const go = (page: Page, view: string): Promise<void> => page.locator(`[data-nav="${view}"]:visible`).first().click();

/**
 * Returns what the user has created so far: holdings, target shares, drawings, alerts on drawings, and trades of the
 * demo account.
 */
function made(page: Page) {
  return page.evaluate(() => ({
    held: QZ.engine.qtyNow(),
    plan: QZ.engine.get()?.categories.map(({ plan }) => plan),
    drawings: QZ.chartkit.drawings('aggregate:BTCUSDT').map((drawing) => drawing.type),
    alerts: QZ.alerts.list().filter((rule) => rule.type === 'draw').length,
    demoFills: QZ.paper.demo().d.fills.length,
  }));
}

async function setUp(page: Page): Promise<void> {
  const setup = page.locator('.setup');
  await pressIn(setup, 'Начать с нуля', /^Крипто/, 'Далее', 'Далее', 'Добавить актив');
  await getTopSheet(page).getByLabel('Поиск инструмента').fill('BTC');
  await pressIn(getTopSheet(page), /BTCUSDT/);
  await getTopSheet(page).getByLabel('Количество').fill('0,5');
  await clickInSheet(page, 'Добавить актив');
  await setup.locator('[data-of="BTC"]').waitFor();
  await setup.locator('.setup-cash input').fill('10000');
  await pressIn(setup, 'Готово', 'Открыть портфель');
}

async function buyAndPlan(page: Page): Promise<void> {
  await go(page, 'operations');
  await getButton(page, 'Покупка').click();
  await getTopSheet(page).getByLabel('Количество').first().fill('0,125');
  await getTopSheet(page).getByLabel('Цена, $').fill('40000');
  await clickInSheet(page, 'Добавить');
  await waitForToast(page, 'Операция добавлена');

  await go(page, 'portfolio');
  await page.click('#pf-plan .link');
  await getTopSheet(page).getByLabel('План: Биткоин').fill('70');
  await getTopSheet(page).getByLabel('План: Альткоины').fill('5');
  await getTopSheet(page).getByLabel('План: Валютный фонд').fill('25');
  await clickInSheet(page, 'Сохранить');
  await waitForToast(page, 'Категории сохранены');
}

async function drawAndTrade(page: Page): Promise<void> {
  await page.click('#pf-comp [data-asset="BTC"]');
  await waitForCandles(page);
  await page.click('[data-ckmore="lines"]');
  await page.getByText('Горизонтальный уровень', { exact: true }).click();
  // The price scale is extended upwards, so that the line lies far above the candles and the price doesn't reach it
  // during the test.
  await page.evaluate(() => {
    const chart = QZ.term.activeWidget()?.chart;
    if (chart?.layout) chart.yManual = { lo: chart.layout.lo, hi: 3 * chart.layout.hi };
    chart?.render();
  });
  await page.locator('.term-cell canvas').first().click();
  await page.click('[data-ckf="alert"]');
  await waitForToast(page, 'Оповещение: когда цена пересечёт рисунок');

  await getButton(page, 'Демотрейдинг').click();
  const buy = page.locator('.tw').getByRole('button', { name: 'Купить' });
  await buy.click();
  await page.waitForSelector('.term-trade input:focus');
  await page.keyboard.type('5000');
  await page.keyboard.press('Enter');
  await waitForToast(page, 'можно торговать');
  await page.locator('.tw').getByLabel('Количество', { exact: true }).fill('0,01');
  await buy.click();
  await page.locator('.ct-tag').first().waitFor();
  await page.click('[data-wtab=""]');
}

async function signUp(page: Page, dataDir: string): Promise<void> {
  await go(page, 'settings');
  await page.locator('[data-s="account"]').first().click();
  await getTopSheet(page).getByText('Регистрация').click();
  await fillFields(page, { mail: MAIL, pw: PASSWORD, pw2: PASSWORD });
  await page.keyboard.press('Enter');
  await waitForSheetText(page, 'напечатано в терминале');
  await fillFields(page, { code: getLastCode(dataDir, MAIL) });
  await waitForToast(page, `Аккаунт ${MAIL} создан`);
}

async function signIn(page: Page, dataDir: string): Promise<void> {
  await page.click('[data-do="account"]');
  await fillFields(page, { mail: MAIL, pw: PASSWORD });
  await clickInSheet(page, 'Войти');
  await waitForSheetText(page, 'Вход с нового устройства');
  await fillFields(page, { code: getLastCode(dataDir, MAIL) });
  await waitForToast(page, 'Данные восстановлены из аккаунта');
}

async function post(page: Page): Promise<void> {
  await go(page, 'voice');
  await page.click('[data-vtab="community"]');
  await page.click('[data-vcompose]');
  await fillFields(page, { nick: 'Vera' });
  await clickInSheet(page, 'Сохранить');
  await waitForSheetText(page, 'Имя «Vera»');
  await clickInSheet(page, 'Сохранить');
  await page.fill('[name=text]', POST);
  await clickInSheet(page, 'Опубликовать');
  await page.locator('.v-post', { hasText: POST }).waitFor();
}

async function backUp(page: Page): Promise<Buffer> {
  await page.click('#side-menu-btn');
  await page.locator('.drawer.show button', { hasText: 'Экспорт и импорт' }).click();
  const [file] = await Promise.all([page.waitForEvent('download'), pressIn(getTopSheet(page), /^Резервная копия/)]);
  await waitForToast(page, 'Резервная копия сохранена');
  await expect.poll(() => getTopSheet(page).innerText()).not.toContain('не создавалась');
  await page.keyboard.press('Escape');
  return bytesOf(await file.createReadStream());
}

test('from the set-up to a second device, with all data deleted and restored from a file', async () => {
  const { address, dataDir } = await startOwnServer();
  const globals = { QZ_NO_TOUR: true, QZ_CLOUD_DELAY_MS: 50 };
  const fresh = { address, firstStart: true, reducedMotion: true, expected: /status of (401|404|409)/ };
  const desk = await openInBrowser({ ...fresh, globals: { ...globals, QZ_NO_START: true } });
  await setUp(desk);
  await buyAndPlan(desk);
  await drawAndTrade(desk);
  const all = {
    held: { BTC: 0.625, USDT: 5000 },
    plan: [0.7, 0.05, 0.25],
    drawings: ['hline'],
    alerts: 1,
    demoFills: 1,
  };
  expect(await made(desk)).toEqual(all);

  await signUp(desk, dataDir);
  const phone = await openInBrowser({ ...fresh, width: 390, globals });
  await signIn(phone, dataDir);
  expect(await made(phone)).toEqual(all);
  await post(phone);
  await go(desk, 'voice');
  await desk.click('[data-vtab="community"]');
  expect(await desk.locator('.v-post', { hasText: POST }).textContent()).toContain('Vera');

  const buffer = await backUp(desk);
  await go(desk, 'settings');
  await desk.getByText('О приложении', { exact: true }).first().click();
  await desk.click('[data-s="wipe"]');
  await clickInSheet(desk, 'Удалить');
  await waitForToast(desk, 'Данные удалены');
  expect(await made(desk)).toMatchObject({ held: {}, drawings: [], alerts: 0, demoFills: 0 });

  const setup = desk.locator('.setup');
  const dialog = await openFileDialog(desk, () => pressIn(setup, 'Есть резервная копия'));
  await dialog.setFiles({ name: 'copy.json', mimeType: 'application/json', buffer });
  await clickInSheet(desk, 'Восстановить');
  await waitForToast(desk, 'Данные восстановлены');
  await desk.reload();
  await desk.waitForSelector('#view[data-view]');
  await expect.poll(() => made(desk)).toEqual(all);

  // Deleting the data on the first device hasn't deleted the copy in the account, so the phone still has everything.
  await phone.evaluate(() => QZ.cloud.check());
  expect(await made(phone)).toEqual(all);
});
