/**
 * Registration, sign-in and password reset on several devices, with the project's own server instead of a simulated
 * one.
 */
import { TOTP } from 'otpauth';
import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { createRandomEmail } from '../test-accounts';
import { openInBrowser } from '../open-in-browser';
import { getLastCode } from '../sent-emails';
import { startOwnServer } from '../settings/settings-steps';
import {
  PASSWORD,
  clickInSheet,
  startSignInProvider,
  getProviderCode,
  register,
  getTopSheet,
  waitForSheetText,
  signInWithProvider,
  fillFields,
} from './sign-in-steps';
import { waitForToast } from '../toasts';

declare const QZ: Required<Namespace>;

const CALM = { reducedMotion: true, globals: { QZ_CLOUD_DELAY_MS: 50 }, expected: /status of (40[134]|429|503)/ };

const signedIn = (page: Page): Promise<boolean> => page.evaluate(() => QZ.server.signedIn());
const notes = (page: Page) => page.evaluate(() => QZ.engine.get()?.ops.map(({ note }) => note));

async function writeNote(page: Page, note: string): Promise<void> {
  await page.evaluate(async (text) => {
    const usdt = QZ.engine.ensureBuiltin('USDT');
    QZ.engine.addOp({ type: 'deposit', d: QZ.util.today(), asset: usdt?.id, qty: 500, price: 1, note: text } as never);
    await QZ.app.afterDataChange();
  }, note);
}

async function signUp(page: Page, mail: string, dataDir: string): Promise<void> {
  await fillFields(page, { mail, pw: PASSWORD, pw2: PASSWORD });
  await page.keyboard.press('Enter');
  await waitForSheetText(page, 'напечатано в терминале');
  await fillFields(page, { code: getLastCode(dataDir, mail) });
  await waitForToast(page, `Аккаунт ${mail} создан`);
}

test('a diary arrives on another device, protected by an e-mailed code and an authenticator, and survives a password reset', async () => {
  const [mail, dataDir] = [createRandomEmail(), inject('dataDir')];
  const [desk, phone, third] = await Promise.all([
    openInBrowser({ ...CALM, path: '#set-security' }),
    openInBrowser({ ...CALM, width: 390, firstStart: true }),
    openInBrowser({ ...CALM, width: 390, path: '#settings' }),
  ]);
  await writeNote(desk, 'Первый взнос');
  await desk.click('[data-secacc]');
  await signUp(desk, mail, dataDir);

  await desk.click('[data-sectotpon]');
  await fillFields(desk, { pw: PASSWORD });
  await clickInSheet(desk, 'Далее');
  const authenticator = new TOTP({
    secret: (await getTopSheet(desk).locator('.sec-key').innerText()).replaceAll(' ', ''),
  });
  await fillFields(desk, { code: authenticator.generate() });
  await waitForSheetText(desk, 'Аутентификатор подключён');
  const [recovery = ''] = await getTopSheet(desk).locator('.sec-codes code').allInnerTexts();
  await clickInSheet(desk, 'Готово');

  await phone.click('[data-do="account"]');
  await fillFields(phone, { mail, pw: PASSWORD });
  await clickInSheet(phone, 'Войти');
  await waitForSheetText(phone, 'Вход с нового устройства');
  await fillFields(phone, { code: getLastCode(dataDir, mail) });
  // Each code of the authenticator works only once, so the next one is entered.
  await fillFields(phone, { totp: authenticator.generate({ timestamp: Date.now() + 30_000 }) });
  await waitForToast(phone, 'Данные восстановлены из аккаунта');
  await phone.locator('.setup').waitFor({ state: 'detached' });
  expect(await notes(phone)).toEqual(['Первый взнос']);

  await desk.evaluate(() => QZ.server.checkSignIns(true).then(() => QZ.app.go('overview')));
  await desk.getByText('Новый вход в аккаунт — это вы?').click();
  await desk.click('[data-sesend]');
  await clickInSheet(desk, 'Завершить');
  await desk.getByText('Других сеансов нет').waitFor();
  await phone.evaluate(() => QZ.cloud.check());
  await expect.poll(() => signedIn(phone)).toBe(false);

  await third.click('[data-s="account"]');
  await fillFields(third, { mail });
  await clickInSheet(third, 'Забыли пароль?');
  await clickInSheet(third, 'Получить код');
  await waitForSheetText(third, 'на неё пришёл код');
  await fillFields(third, { code: getLastCode(dataDir, mail), pw: 'новый пароль 8', pw2: 'новый пароль 8' });
  await clickInSheet(third, 'Сменить пароль и войти');
  await fillFields(third, { totp: recovery });
  await clickInSheet(third, 'Сменить пароль и войти');
  await waitForToast(third, 'Данные восстановлены из аккаунта');
  expect([await notes(third), await third.evaluate(() => QZ.ui.sheetOpen())]).toEqual([['Первый взнос'], false]);
  await third.evaluate(() => QZ.app.go('settings'));
  await third.locator('[data-grp="security"]', { hasText: 'аутентификатор' }).waitFor();
  await desk.locator('[data-secacc]').waitFor();
});

test('a provider makes the account; once the server has no key, only the password opens its copy', async () => {
  const mail = createRandomEmail();
  const { address } = await startOwnServer({}, { providers: await startSignInProvider(mail) });
  const [first, second] = await Promise.all([
    openInBrowser({ ...CALM, address, width: 390, path: '#set-security' }),
    openInBrowser({ ...CALM, address, width: 390, firstStart: true }),
  ]);
  await writeNote(first, 'Под замком');
  await first.click('[data-secacc]');
  await signInWithProvider(first);
  await fillFields(first, { pw: PASSWORD, pw2: PASSWORD });
  await clickInSheet(first, 'Создать аккаунт');
  await waitForToast(first, 'данные сохранены в аккаунт');
  await first.click('[data-sece2e]');
  await fillFields(first, { pw: PASSWORD });
  await clickInSheet(first, 'Включить');
  await first.locator('[data-sece2e].on').waitFor();
  await first.evaluate(() => QZ.forms.syncHelp?.());
  await waitForSheetText(first, 'открывается только вашим паролем');

  await second.locator('[data-do="account"]', { hasText: 'Быстрый вход: Google.' }).click();
  await getProviderCode(second, 'Войти через Google');
  // After too many wrong codes the sign-in has run out, and the same button begins a new one.
  for (let i = 0; i < 6; i++) await fillFields(second, { page: '00000000' });
  await waitForSheetText(second, 'Код устарел');
  await fillFields(second, { page: await getProviderCode(second, 'Открыть страницу ещё раз') });
  await waitForSheetText(second, 'Введите пароль аккаунта');
  expect(await signedIn(second)).toBe(false);
  await fillFields(second, { pw: PASSWORD });
  await clickInSheet(second, 'Войти');
  await waitForToast(second, 'Данные восстановлены из аккаунта');
  expect(await notes(second)).toEqual(['Под замком']);

  await first.evaluate((pw) => QZ.server.deleteAccount(pw), PASSWORD);
  await first.evaluate(() => QZ.ui.closeTopSheet());
  await first.click('[data-secacc]');
  await signInWithProvider(first);
  await waitForSheetText(first, 'исчезнет навсегда');
  await clickInSheet(first, 'Восстановить');
  await waitForSheetText(first, 'Введите пароль аккаунта');
  await fillFields(first, { pw: PASSWORD });
  await clickInSheet(first, 'Войти');
  await waitForToast(first, 'Аккаунт восстановлен');
});

test('address and password change, a deleted account comes back, and its admin gets in during a maintenance', async () => {
  const [mail, next, pw] = [createRandomEmail(), createRandomEmail(), 'новый пароль 8'];
  const { address, dataDir, edit } = await startOwnServer({}, { admins: [next] });
  const page = await openInBrowser({ ...CALM, address, width: 390, path: '#settings' });
  await register(page, mail, dataDir);

  await page.click('[data-grp="account"]');
  await page.getByText('Почта для входа — сменить').click();
  await fillFields(page, { mail: next });
  await clickInSheet(page, 'Получить код');
  await waitForSheetText(page, 'Код отправлен');
  await fillFields(page, { code: getLastCode(dataDir, next), pw: PASSWORD });
  await clickInSheet(page, 'Сменить почту');
  await waitForToast(page, `Почта аккаунта: ${next}`);

  await page.getByRole('button', { name: 'Сменить пароль' }).click();
  await fillFields(page, { current: PASSWORD, pw, pw2: pw });
  await clickInSheet(page, 'Сменить пароль');
  await waitForToast(page, 'Пароль изменён');

  await page.getByRole('button', { name: 'Удалить аккаунт' }).click();
  await fillFields(page, { pw });
  await clickInSheet(page, 'Удалить аккаунт');
  await waitForToast(page, 'Аккаунт будет удалён');

  edit({ maintenance: { on: true, text: 'До обеда' } });
  await expect.poll(() => page.evaluate(() => QZ.notice.check().then(QZ.notice.down))).toBe(true);
  // The notice about the maintenance appears once no other sheet and no toast is shown.
  await waitForSheetText(page, 'До обеда');
  await clickInSheet(page, 'Понятно');
  await page.click('[data-s="account"]');
  await fillFields(page, { mail: next, pw: PASSWORD });
  await clickInSheet(page, 'Войти');
  await waitForSheetText(page, 'Неверная почта или пароль');
  await fillFields(page, { pw });
  await clickInSheet(page, 'Войти');
  await clickInSheet(page, 'Восстановить');
  await expect.poll(() => signedIn(page)).toBe(true);
  await expect.poll(() => page.evaluate(() => QZ.notice.down())).toBe(false);

  await expect.poll(() => page.evaluate(() => QZ.ui.sheetOpen())).toBe(false);
  await page.route('**/auth/signout', (route) => route.fulfill({ status: 503, json: { code: 'busy' } }));
  await page.evaluate(() => QZ.app.go('set-account'));
  await page.getByRole('button', { name: 'Выйти на всех устройствах' }).click();
  await clickInSheet(page, 'Выйти везде');
  await waitForToast(page, 'Вы вышли только здесь');

  // A device with a diary usually belongs to a new user and offers to register. This one knows the account, so it
  // offers to sign in.
  await page.evaluate(() => {
    QZ.engine.ensureBuiltin('USDT');
    QZ.engine.addOp({ d: '2026-01-05', type: 'deposit', asset: 'USDT', qty: 100 });
    return QZ.app.afterDataChange();
  });
  await page.click('[data-s="account"]');
  await getTopSheet(page).getByRole('button', { name: 'Войти', exact: true }).waitFor();
});

test('after a second request for an e-mail the first code still works; a double click doesn’t confirm the loss of a copy', async () => {
  const [mail, dataDir] = [createRandomEmail(), inject('dataDir')];
  const page = await openInBrowser({ ...CALM, width: 390 });
  await register(page, mail, dataDir);
  await page.evaluate((pw) => QZ.server.setE2E(true, pw).then(QZ.server.signOut), PASSWORD);
  await page.evaluate((email) => void QZ.forms.resetSheet?.({ email }), mail);
  await clickInSheet(page, 'Получить код');
  await clickInSheet(page, 'Другая почта');
  await clickInSheet(page, 'Получить код');
  await waitForSheetText(page, 'Не так часто');
  await waitForSheetText(page, 'Новый код через');
  await fillFields(page, { code: getLastCode(dataDir, mail), pw: 'новый пароль 8', pw2: 'новый пароль 8' });
  const label = await getTopSheet(page).evaluate(async (root) => {
    const button = root.querySelector<HTMLElement>('.btn.primary');
    button?.click();
    while (!root.querySelector('.warnbox')) await new Promise((go) => setTimeout(go));
    button?.click();
    return button?.innerText;
  });
  expect(label).toBe('Удалить копию и сменить пароль');
  await clickInSheet(page, 'Удалить копию и сменить пароль');
  await waitForToast(page, 'Пароль изменён');
});
