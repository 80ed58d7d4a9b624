/** The account's copy between two browser profiles, against the real server. */
import { json } from 'node:stream/consumers';
import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { anotherDevice, newAccount, randomMail, type SignedIn } from '../accounts';
import { type Look, open } from '../browser';
import { lastCode } from '../letters';
import { holdMarket } from '../still-market';
import { PASSWORD, press, register, sheet, tells } from './sign-in-steps';
import { said } from '../toasts';

declare const QZ: Required<Namespace>;

const place = () => ({ address: inject('address'), dataDir: inject('dataDir') });

function device(account: SignedIn | null, look: Look = {}): Promise<Page> {
  const { token, user, key } = account ?? {};
  const storage = account ? { 'qz-aux-qz-account': { token, user, key } } : {};
  const globals = { QZ_CLOUD_DELAY_MS: 50, QZ_CLOUD_RETRY_MS: 300 };
  return open({ storage, globals, reducedMotion: true, expected: /status of (401|409|429)|ERR_/, ...look });
}

async function deposit(page: Page, note: string): Promise<void> {
  await page.evaluate(async (text) => {
    const asset = QZ.engine.ensureBuiltin('USDT')?.id;
    QZ.engine.addOp({
      type: 'deposit',
      d: QZ.util.addDays(QZ.util.today(), -2),
      asset,
      qty: 500,
      price: 1,
      note: text,
    });
    await QZ.app.afterDataChange();
  }, note);
}

/** Of all portfolios, as their files hold them. */
function notes(page: Page): Promise<string> {
  return page.evaluate(() => {
    const copy = QZ.cloud.backupObject();
    const ops = [copy, ...(copy.portfolios ?? [])].flatMap(({ db }) => db.ops);
    return ops
      .map(({ note }) => note)
      .toSorted()
      .join();
  });
}

const holds = (page: Page, wanted: string): Promise<void> => expect.poll(() => notes(page)).toBe(wanted);

/** The revision that a pass leaves the device at, or null when there is more to do. */
function restsAt(page: Page): Promise<number | null> {
  return page.evaluate(async () => {
    await QZ.cloud.check();
    const { rev, dirty, newer, error } = QZ.cloud.status();
    return dirty || newer || error ? null : rev;
  });
}

async function inStep(...pages: Page[]): Promise<void> {
  const agree = async (): Promise<boolean> => {
    const revs = [...(await Promise.all(pages.map(restsAt))), ...(await Promise.all(pages.map(restsAt)))];
    return revs.every((rev) => rev && rev === revs[0]);
  };
  await expect.poll(agree).toBe(true);
}

/** Finished days close by themselves, and each closing is a change that goes to the account too. */
async function daysClosed(page: Page): Promise<void> {
  await page.waitForFunction(() => QZ.engine.missingDays().length === 0);
  await holdMarket(page);
}

test('entries travel, both sides’ are merged whichever portfolio is open, and only what was deleted goes from both', async () => {
  const account = await newAccount(place());
  const desk = await device(account);
  await deposit(desk, 'a');
  await inStep(desk);
  const phone = await device(await anotherDevice(place(), account), { width: 390 });
  await holds(phone, 'a');

  await phone.context().setOffline(true);
  await deposit(phone, 'b');
  await desk.evaluate(() => QZ.pf.create('Второй'));
  await deposit(desk, 'c');
  await desk.evaluate(() => QZ.pf.create('Общий', { sum: QZ.pf.list().map(({ id }) => id) }));
  await inStep(desk);
  await phone.context().setOffline(false);
  for (const page of [phone, desk]) await holds(page, 'a,b,c');
  await daysClosed(phone);
  await inStep(desk, phone);
  expect(await desk.evaluate(() => [QZ.sumpf.isSum(), QZ.engine.get()?.ops.length])).toEqual([true, 3]);
  expect(await phone.evaluate(() => QZ.pf.current())).toBe('main');

  await phone.evaluate(() => QZ.app.go('set-about'));
  await phone.click('[data-s="wipe"]');
  await press(phone, 'Удалить');
  await said(phone, 'Данные удалены');
  await phone.reload();
  await tells(phone, 'операций: 3 · портфелей: 3');
  await press(phone, 'Опубликовать данные устройства');
  await tells(phone, 'Из аккаунта и со всех ваших устройств исчезнет всё');
  await press(phone, 'Отмена');
  await press(phone, 'Использовать данные аккаунта');
  await said(phone, 'Данные восстановлены из аккаунта');
  for (const page of [phone, desk]) await holds(page, 'a,b,c');

  await phone.evaluate(() => QZ.pf.menu(QZ.pf.list().find(({ name }) => name === 'Второй')?.id ?? ''));
  await press(phone, 'Удалить');
  await tells(phone, 'будут удалены из аккаунта и со всех ваших устройств');
  await press(phone, 'Удалить');
  for (const page of [phone, desk]) await holds(page, 'a,b');
});

test('of two diaries the person chooses one; signing out leaves no copy in the clear', async () => {
  const account = await newAccount(place());
  const [desk, phone] = await Promise.all([
    device(account),
    open({ width: 390, path: '#settings', reducedMotion: true, expected: /status of (401|429)|ERR_/ }),
  ]);
  await deposit(desk, 'desk');
  await deposit(phone, 'phone');
  await daysClosed(desk);
  await inStep(desk);
  // No question opens behind the splash.
  await phone.waitForSelector('#splash', { state: 'detached' });
  const asked = await phone.evaluate(
    async ({ token, user, key }) => {
      Object.assign(QZ.server.account(), { token, user, key });
      QZ.server.saveAccount();
      return QZ.cloud.afterSignIn((await QZ.server.me()).backup);
    },
    await anotherDevice(place(), account),
  );
  expect(asked).toBe('ask');

  // Whoever closes the question finds it on the account's page, and why nothing is saved.
  await tells(phone, 'На этом устройстве');
  await phone.evaluate(() => QZ.ui.closeTopSheet());
  await phone.evaluate(() => QZ.app.go('set-account'));
  await phone.locator('.sync-line', { hasText: 'Не сохраняется: выберите, какие данные оставить' }).waitFor();
  await phone.evaluate(() => QZ.forms.dataSheet?.());
  await tells(phone, 'Не сохраняется: выберите, какие данные оставить');
  await phone.evaluate(() => QZ.ui.closeTopSheet());
  await phone.context().setOffline(true);
  await phone.click('[data-acc="choice"]');
  await tells(phone, 'Нет связи с сервером приложения');
  await phone.context().setOffline(false);
  await tells(phone, 'На этом устройстве');
  await press(phone, 'Опубликовать данные устройства');
  await said(phone, 'Данные устройства сохранены в аккаунт');
  await holds(desk, 'phone');
  await desk.evaluate(() => QZ.app.go('set-account'));
  await desk.click('[data-acc="recoveries"]');
  const [file] = await Promise.all([desk.waitForEvent('download'), sheet(desk).locator('[data-copy]').first().click()]);
  expect(await json(await file.createReadStream())).toMatchObject({ db: { ops: [{ note: 'desk' }] } });

  await phone.click('[data-acc="logout"]');
  await sheet(phone).locator('.btn.primary').click();
  await said(phone, 'Вы вышли из аккаунта');
  const kept = await phone.evaluate(async () => {
    const names = await QZ.store.bigNames('qz-cloud-');
    return JSON.stringify(await Promise.all(names.map((name) => QZ.store.loadBig(name))));
  });
  expect([kept.includes('"data":'), kept.includes('"db":')]).toEqual([true, false]);
  await holds(phone, 'phone');
});

test('a device that was signed out from elsewhere says so, and the next sign-in joins both diaries without a question', async () => {
  const mail = randomMail();
  const { dataDir } = place();
  const [desk, phone] = await Promise.all([device(null), device(null, { width: 390 })]);
  const signIn = (page: Page, password: string): Promise<unknown> =>
    page.evaluate(
      async ([name, secret, code]) => {
        const outcome = await QZ.server.login(name, secret, code);
        return QZ.cloud.afterSignIn('backup' in outcome ? outcome.backup : null);
      },
      [mail, password, lastCode(dataDir, mail)] as const,
    );
  await deposit(desk, 'a');
  await register(desk, mail, dataDir);
  await phone.evaluate(([name, secret]) => QZ.server.login(name, secret), [mail, PASSWORD] as const);
  expect(await signIn(phone, PASSWORD)).toBe('restored');
  await inStep(desk, phone);

  const next = `${PASSWORD}0`;
  await desk.evaluate(([current, wanted]) => QZ.server.changePassword(current, wanted), [PASSWORD, next] as const);
  await said(phone, 'Дневник больше не сохраняется в аккаунт');
  await phone.locator('[data-signedout]').waitFor();
  await deposit(phone, 'b');
  await deposit(desk, 'c');
  await inStep(desk);
  await phone.evaluate(([name, secret]) => QZ.server.login(name, secret), [mail, next] as const);
  expect(await signIn(phone, next)).toBe('none');
  for (const page of [phone, desk]) await holds(page, 'a,b,c');
  expect(await phone.locator('[data-signedout]').count()).toBe(0);
});

test('a copy with a damaged portfolio never comes by itself, and chosen by hand it takes nothing from the account', async () => {
  const account = await newAccount(place());
  const page = await device(account);
  await page.evaluate(() => QZ.pf.create('Второй'));
  await deposit(page, 'a');
  await page.evaluate(() => QZ.pf.create('Третий'));
  await inStep(page);
  await page.evaluate(async (key) => {
    const { obj, rev } = await QZ.cloud.download();
    const damaged = obj.portfolios?.find(({ db }) => db.ops.length > 0);
    damaged?.db.ops.push({ id: 'x', d: 'some day', t: 1, type: 'note' });
    await QZ.server.pushBackup(await QZ.server.crypto.seal(key, obj), rev);
    QZ.app.go('set-account');
  }, account.key);
  await page.getByText('Не сохранилось: Неверный формат резервной копии').waitFor();

  await page.click('[data-acc="restore"]');
  await sheet(page).getByText('Последняя копия').click();
  await press(page, 'Восстановить');
  await said(page, 'Данные восстановлены из аккаунта');
  await holds(page, 'a');
  expect(await page.evaluate(() => QZ.cloud.status().conflict)).not.toBeNull();
});
