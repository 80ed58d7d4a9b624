/** Tests what a new user does first: the set-up, the tour and the first operations. */
import type { Locator, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { createDiary, createOperation } from '../../src/diary/fixture';
import type { Namespace } from '../../src/foundation/qz';
import { addDays, getToday } from '../../src/foundation/time/days';
import { openInBrowser } from '../open-in-browser';
import { openFileDialog } from '../file-dialog';
import { waitForToast } from '../toasts';

/**
 * This is only a type declaration. The object exists in the browser page, so `QZ` can be used only
 * inside functions passed to `page.evaluate`, which run there and not in Node.
 */
declare const QZ: Required<Namespace>;

const FUND = 'Валютный фонд';

/**
 * `exact` has an effect only on a string name and is ignored for a regular expression. `last()`
 * takes the dialog latest in the document if several have the same name.
 */
const sheet = (page: Page, name: string | RegExp): Locator => page.getByRole('dialog', { name, exact: true }).last();
/**
 * Reads the text again and again until the matcher that follows accepts it, so callers needn't
 * wait for a redraw. `\s` also matches no-break spaces, so the expected texts can be written with
 * plain spaces.
 */
const says = (place: Locator) => expect.poll(async () => (await place.innerText()).replace(/\s+/g, ' '));

/**
 * Presses the buttons strictly in the given order. Each click waits until its button exists and
 * can be clicked, so one call can lead through several pages of a dialog.
 */
async function press(within: Locator, ...names: (string | RegExp)[]): Promise<void> {
  for (const name of names) await within.getByRole('button', { name, exact: true }).first().click();
}

/**
 * Completes the set-up with some wrong input on the way. The tests after it rely on what it
 * leaves: 2 BTC, 2 ETH, 1000 USDT and a planned share of 60% for Bitcoin.
 */
async function setUp(page: Page): Promise<void> {
  const setup = page.locator('.setup');
  await press(setup, 'Начать с нуля', /^Крипто/, 'Далее');
  // The other categories add up to 50%, so 60% for Bitcoin makes 110%, and the set-up must refuse
  // to go on. The button pressed after that gives the fund whatever is left to 100%.
  await setup.getByLabel('Биткоин').fill('60');
  await press(setup, 'Далее');
  await waitForToast(page, 'Сумма долей должна быть 100% (сейчас 110%)');
  await press(setup, 'Остаток — в фонд', 'Далее');

  for (const coin of ['BTC', 'ETH']) {
    await press(setup, 'Добавить актив');
    const form = sheet(page, 'Новый актив');
    await form.getByLabel('Поиск инструмента').fill(coin);
    await press(form, new RegExp(`${coin}USDT`));
    await form.getByLabel('Количество').fill('2');
    await press(form, 'Добавить актив');
    await form.waitFor({ state: 'detached' });
    // Waits for the new asset in the set-up's list, so that the next round doesn't start before
    // this one has been taken over.
    await setup.locator(`[data-of="${coin}"]`).waitFor();
  }

  const cash = setup.locator('.setup-cash input');
  // The characters after the 5 are letters that look like zeros. The amount must be refused, not
  // read as 5.
  await cash.fill('5оо');
  await press(setup, 'Готово');
  await waitForToast(page, 'Укажите сумму числом');
  await cash.fill('500');
  // Goes back and forth with 500 entered, then replaces it by 1000. If the first amount were also
  // booked, the final balance would be too high by 500.
  await press(setup, 'Назад', 'Далее');
  await cash.fill('1000');
  await press(setup, 'Готово', 'Открыть портфель');
}

/** Goes through the tour and returns the titles of its steps. */
async function takeTour(page: Page): Promise<string[]> {
  const titles: string[] = [];
  const card = page.locator('.tour.placed .tour-card');
  // The title is read before the click, because the click on the last step closes the tour and
  // removes the card. The first read also waits for the tour to open, which is why the condition
  // is checked at the end.
  do {
    titles.push(await card.locator('.title').innerText());
    await card.locator('[data-tour="next"]').click();
  } while (await page.evaluate(() => QZ.tour.isOpen()));
  return titles;
}

it('is set up and shown round, plans, moves and deletes assets, stakes, and reads what was earned', async () => {
  const page = await openInBrowser({ firstStart: true, reducedMotion: true, globals: { QZ_NO_START: true } });
  const go = (view: string) => page.click(`.side-nav [data-nav="${view}"]`);
  await setUp(page);
  const steps = await takeTour(page);
  // `join()` puts commas between the titles. The pattern fixes the first and the last title and
  // the order of those named between them, while `.*` leaves room for further steps.
  expect(steps.join()).toMatch(/^Ваш портфель,.*,Портфель,Аналитика,.*Портфели,Уведомления,.*Меню$/);

  await go('portfolio');
  await page.click('#pf-plan .link');
  const plan = sheet(page, 'Категории и план');
  // Together with the 60% for Bitcoin from the set-up, 15% and 25% make exactly 100%.
  await plan.getByLabel('План: Альткоины').fill('15');
  await plan.getByLabel(`План: ${FUND}`).fill('25');
  await press(plan, 'Сохранить');
  await waitForToast(page, 'Категории сохранены');

  await page.click('#pf-comp [data-asset="BTC"]');
  const aside = page.locator('.term-side');
  await press(aside, 'Перенос');
  const move = sheet(page, /^Перенести BTC/);
  await move.getByRole('combobox').selectOption('Альткоины');
  await press(move, 'Перенести');
  await waitForToast(page, 'BTC перенесён в «Альткоины»');
  await go('portfolio');
  await page.click('#pf-comp [data-asset="ETH"]');
  await press(aside, 'Удалить актив');
  await press(sheet(page, 'Удалить ETH?'), 'Удалить со средствами');
  await waitForToast(page, 'Актив ETH удалён');

  await go('assets');
  await press(page.locator('.stk-card'), 'Добавить');
  const stake = sheet(page, 'Новый стейкинг');
  await stake.getByLabel('Актив', { exact: true }).selectOption('USDT');
  await press(stake, 'Всё', 'Фиксированный');
  // 36.5% a year is 0.1% a day. On the whole balance of 1000 USDT, that makes 1 USDT a day and 10
  // USDT for the ten days since the start date entered below. The decimal comma must be
  // understood, too.
  await stake.getByLabel('Процент', { exact: true }).fill('36,5');
  // This is the year 26, a valid date for the field itself, so the app has to refuse it.
  await stake.getByLabel('Дата начала').fill('0026-01-01');
  await press(stake, 'Добавить');
  await waitForToast(page, 'Укажите дату начала');
  // The date is calculated in the page, so that it fits the app's own idea of today.
  await stake.getByLabel('Дата начала').fill(await page.evaluate(() => QZ.util.addDays(QZ.util.today(), -10)));
  await press(stake, 'Добавить');
  await page.click('.stk-row');
  await says(sheet(page, 'Стейкинг')).toContain('Начислено +10 USDT');
  await press(sheet(page, 'Стейкинг'), 'Закрыть');

  await go('analytics');
  const [stats, pnl] = [page.locator('[data-card=stats]'), page.locator('[data-card=pnl]')];
  await press(stats, '1М');
  await says(stats).toMatch(/Доход за период [+−]?[\d ,]+ \$/);
  await pnl.getByTitle('Нажмите — сменить валюту').click();
  await says(pnl).toMatch(/Доход за период [+−]?[\d ,]+ ₽/);

  // After reloading, the checks below see what was really stored, not what was still in memory.
  await page.reload();
  await stats.waitFor();
  const { doc, alloc } = await page.evaluate(() => ({ doc: QZ.engine.get(), alloc: QZ.engine.allocNow() }));
  expect(doc?.categories.map((one) => one.plan)).toEqual([0.6, 0.15, 0.25]);
  expect(doc?.settings).toMatchObject({ setup: 'done', tourDone: true, cardPeriod: { stats: '1M' } });
  // BTC was moved out of the first category, which is therefore empty, and ETH was deleted with
  // its funds. The fund has the 1000 USDT entered at first and the 10 USDT earned.
  expect(doc?.categories.map(({ name }) => alloc[name]?.a)).toEqual([{}, { BTC: 2 }, { USDT: 1010 }]);
});

it('assets entered as already held aren’t paid from the rest, and dollars are in the list, too', async () => {
  const page = await openInBrowser({
    width: 390,
    firstStart: true,
    reducedMotion: true,
    globals: { QZ_NO_START: true },
  });
  const setup = page.locator('.setup');
  await press(setup, 'Начать с нуля', /^Крипто/, 'Далее', 'Далее');
  // The cash is entered before the assets. If adding an asset were booked as a purchase, less than
  // 1000 USDT would be left at the end.
  await setup.locator('.setup-cash input').fill('1000');
  for (const [query, id, units] of [
    ['доллар', 'USD', '50000'],
    ['BTC', 'BTC', '0,1'],
  ] as const) {
    await press(setup, 'Добавить актив');
    const form = sheet(page, 'Новый актив');
    await form.getByLabel('Поиск инструмента').fill(query);
    await form.locator('[data-pick]').first().click();
    await form.getByLabel('Количество').fill(units);
    await press(form, 'Добавить актив');
    await setup.locator(`[data-of="${id}"]`).waitFor();
  }
  await press(setup, 'Готово');
  await setup.getByText('Всё готово').waitFor();
  expect(await page.evaluate(() => QZ.engine.qtyNow())).toEqual({ USD: 50_000, BTC: 0.1, USDT: 1000 });
});

it('a season that the server names after the set-up has opened is on offer there', async () => {
  const page = await openInBrowser({ firstStart: true, reducedMotion: true, globals: { QZ_NO_START: true } });
  const seasonal = page.locator('.setup-skins [data-of=winter]');
  // Winter is the season in the conditions that the common test server was started with.
  await seasonal.waitFor();
  // Waits for the request that the app has already sent at its start, because only one such request runs at a time.
  await page.evaluate(() => QZ.cond.fetch(true));
  await page.route('**/v1/config', (route) => route.fulfill({ json: { rev: 'later', items: {}, season: 'summer' } }));
  await page.evaluate(() => QZ.cond.fetch(true));
  await page.locator('.setup-skins [data-of=summer]').waitFor();
  // `count()` doesn't wait, so this is checked only after summer has appeared. Winter must have
  // been replaced, not just joined by the new season.
  expect(await seasonal.count()).toBe(0);
});

it('a backup restored on the first page ends the set-up', async () => {
  const page = await openInBrowser({ width: 390, reducedMotion: true, globals: { QZ_NO_TOUR: true } });
  await page.evaluate(() => QZ.setup.open('start'));
  const setup = page.locator('.setup');
  await press(setup, /^Импорт данных/);
  const dialog = await openFileDialog(page, () => press(setup, /^Резервная копия/));
  // The copy has a single deposit of 700 USDT, dated yesterday. The exact comparison at the end
  // therefore shows that the restored diary contains nothing else.
  const copy = createDiary({ ops: [createOperation(addDays(getToday(), -1), 'deposit', { asset: 'USDT', qty: 700 })] });
  await dialog.setFiles({
    name: 'copy.json',
    mimeType: 'application/json',
    buffer: Buffer.from(JSON.stringify(copy)),
  });
  await press(sheet(page, 'Восстановить данные?'), 'Восстановить');
  await setup.waitFor({ state: 'detached' });
  expect(await page.evaluate(() => QZ.engine.qtyNow())).toEqual({ USDT: 700 });
});
