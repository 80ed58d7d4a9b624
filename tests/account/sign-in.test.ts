/** One account on two devices, against the real server. */
import { TOTP } from 'otpauth';
import type { Page } from 'playwright-core';
import { expect, inject, test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { randomMail } from '../accounts';
import { openInBrowser } from '../browser';
import { lastCode } from '../letters';
import { ownServer } from '../settings/steps';
import {
  PASSWORD,
  press,
  providerOf,
  providersCode,
  register,
  sheet,
  tells,
  throughProvider,
  type,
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
  await type(page, { mail, pw: PASSWORD, pw2: PASSWORD });
  await page.keyboard.press('Enter');
  await tells(page, 'напечатано в терминале');
  await type(page, { code: lastCode(dataDir, mail) });
  await waitForToast(page, `Аккаунт ${mail} создан`);
}

test('a diary arrives on another device, protected by an e-mailed code and an authenticator, and survives a password reset', async () => {
  const [mail, dataDir] = [randomMail(), inject('dataDir')];
  const [desk, phone, third] = await Promise.all([
    openInBrowser({ ...CALM, path: '#set-security' }),
    openInBrowser({ ...CALM, width: 390, firstStart: true }),
    openInBrowser({ ...CALM, width: 390, path: '#settings' }),
  ]);
  await writeNote(desk, 'Первый взнос');
  await desk.click('[data-secacc]');
  await signUp(desk, mail, dataDir);

  await desk.click('[data-sectotpon]');
  await type(desk, { pw: PASSWORD });
  await press(desk, 'Далее');
  const authenticator = new TOTP({ secret: (await sheet(desk).locator('.sec-key').innerText()).replaceAll(' ', '') });
  await type(desk, { code: authenticator.generate() });
  await tells(desk, 'Аутентификатор подключён');
  const [recovery = ''] = await sheet(desk).locator('.sec-codes code').allInnerTexts();
  await press(desk, 'Готово');

  await phone.click('[data-do="account"]');
  await type(phone, { mail, pw: PASSWORD });
  await press(phone, 'Войти');
  await tells(phone, 'Вход с нового устройства');
  await type(phone, { code: lastCode(dataDir, mail) });
  // The current code has been used, so the next one is entered.
  await type(phone, { totp: authenticator.generate({ timestamp: Date.now() + 30_000 }) });
  await waitForToast(phone, 'Данные восстановлены из аккаунта');
  await phone.locator('.setup').waitFor({ state: 'detached' });
  expect(await notes(phone)).toEqual(['Первый взнос']);

  await desk.evaluate(() => QZ.server.checkSignIns(true).then(() => QZ.app.go('overview')));
  await desk.getByText('Новый вход в аккаунт — это вы?').click();
  await desk.click('[data-sesend]');
  await press(desk, 'Завершить');
  await desk.getByText('Других сеансов нет').waitFor();
  await phone.evaluate(() => QZ.cloud.check());
  await expect.poll(() => signedIn(phone)).toBe(false);

  await third.click('[data-s="account"]');
  await type(third, { mail });
  await press(third, 'Забыли пароль?');
  await press(third, 'Получить код');
  await tells(third, 'на неё пришёл код');
  await type(third, { code: lastCode(dataDir, mail), pw: 'новый пароль 8', pw2: 'новый пароль 8' });
  await press(third, 'Сменить пароль и войти');
  await type(third, { totp: recovery });
  await press(third, 'Сменить пароль и войти');
  await waitForToast(third, 'Данные восстановлены из аккаунта');
  expect([await notes(third), await third.evaluate(() => QZ.ui.sheetOpen())]).toEqual([['Первый взнос'], false]);
  await desk.locator('[data-secacc]').waitFor();
});

test('a provider makes the account; once the server has no key, only the password opens its copy', async () => {
  const mail = randomMail();
  const { address } = await ownServer({}, { providers: await providerOf(mail) });
  const [first, second] = await Promise.all([
    openInBrowser({ ...CALM, address, width: 390, path: '#set-security' }),
    openInBrowser({ ...CALM, address, width: 390, firstStart: true }),
  ]);
  await writeNote(first, 'Под замком');
  await first.click('[data-secacc]');
  await throughProvider(first);
  await type(first, { pw: PASSWORD, pw2: PASSWORD });
  await press(first, 'Создать аккаунт');
  await waitForToast(first, 'данные сохранены в аккаунт');
  await first.click('[data-sece2e]');
  await type(first, { pw: PASSWORD });
  await press(first, 'Включить');
  await first.locator('[data-sece2e].on').waitFor();
  await first.evaluate(() => QZ.forms.syncHelp?.());
  await tells(first, 'открывается только вашим паролем');

  await second.locator('[data-do="account"]', { hasText: 'Быстрый вход: Google.' }).click();
  await providersCode(second, 'Войти через Google');
  // After too many wrong codes the sign-in has run out, and the same button begins a new one.
  for (let i = 0; i < 6; i++) await type(second, { page: '00000000' });
  await tells(second, 'Код устарел');
  await type(second, { page: await providersCode(second, 'Открыть страницу ещё раз') });
  await tells(second, 'Введите пароль аккаунта');
  expect(await signedIn(second)).toBe(false);
  await type(second, { pw: PASSWORD });
  await press(second, 'Войти');
  await waitForToast(second, 'Данные восстановлены из аккаунта');
  expect(await notes(second)).toEqual(['Под замком']);

  await first.evaluate((pw) => QZ.server.deleteAccount(pw), PASSWORD);
  await first.evaluate(() => QZ.ui.closeTopSheet());
  await first.click('[data-secacc]');
  await throughProvider(first);
  await tells(first, 'исчезнет навсегда');
  await press(first, 'Восстановить');
  await tells(first, 'Введите пароль аккаунта');
  await type(first, { pw: PASSWORD });
  await press(first, 'Войти');
  await waitForToast(first, 'Аккаунт восстановлен');
});

test('address and password change, a deleted account comes back, and its admin gets in during a maintenance', async () => {
  const [mail, next, pw] = [randomMail(), randomMail(), 'новый пароль 8'];
  const { address, dataDir, edit } = await ownServer({}, { admins: [next] });
  const page = await openInBrowser({ ...CALM, address, width: 390, path: '#settings' });
  await register(page, mail, dataDir);

  await page.click('[data-grp="account"]');
  await page.getByText('Почта для входа — сменить').click();
  await type(page, { mail: next });
  await press(page, 'Получить код');
  await tells(page, 'Код отправлен');
  await type(page, { code: lastCode(dataDir, next), pw: PASSWORD });
  await press(page, 'Сменить почту');
  await waitForToast(page, `Почта аккаунта: ${next}`);

  await page.getByRole('button', { name: 'Сменить пароль' }).click();
  await type(page, { current: PASSWORD, pw, pw2: pw });
  await press(page, 'Сменить пароль');
  await waitForToast(page, 'Пароль изменён');

  await page.getByRole('button', { name: 'Удалить аккаунт' }).click();
  await type(page, { pw });
  await press(page, 'Удалить аккаунт');
  await waitForToast(page, 'Аккаунт будет удалён');

  edit({ maintenance: { on: true, text: 'До обеда' } });
  await expect.poll(() => page.evaluate(() => QZ.notice.check().then(QZ.notice.down))).toBe(true);
  // The notice appears once no other sheet is open.
  await tells(page, 'До обеда');
  await press(page, 'Понятно');
  await page.click('[data-s="account"]');
  await type(page, { mail: next, pw: PASSWORD });
  await press(page, 'Войти');
  await tells(page, 'Неверная почта или пароль');
  await type(page, { pw });
  await press(page, 'Войти');
  await press(page, 'Восстановить');
  await expect.poll(() => signedIn(page)).toBe(true);
  await expect.poll(() => page.evaluate(() => QZ.notice.down())).toBe(false);

  await expect.poll(() => page.evaluate(() => QZ.ui.sheetOpen())).toBe(false);
  await page.route('**/auth/signout', (route) => route.fulfill({ status: 503, json: { code: 'busy' } }));
  await page.evaluate(() => QZ.app.go('set-account'));
  await page.getByRole('button', { name: 'Выйти на всех устройствах' }).click();
  await press(page, 'Выйти везде');
  await waitForToast(page, 'Вы вышли только здесь');

  // A device with a diary usually belongs to a new user and offers to register. This one knows the account, so it
  // offers to sign in.
  await page.evaluate(() => {
    QZ.engine.ensureBuiltin('USDT');
    QZ.engine.addOp({ d: '2026-01-05', type: 'deposit', asset: 'USDT', qty: 100 });
    return QZ.app.afterDataChange();
  });
  await page.click('[data-s="account"]');
  await sheet(page).getByRole('button', { name: 'Войти', exact: true }).waitFor();
});

test('after a second request for an e-mail the first code still works; a double click doesn’t confirm the loss of a copy', async () => {
  const [mail, dataDir] = [randomMail(), inject('dataDir')];
  const page = await openInBrowser({ ...CALM, width: 390 });
  await register(page, mail, dataDir);
  await page.evaluate((pw) => QZ.server.setE2E(true, pw).then(QZ.server.signOut), PASSWORD);
  await page.evaluate((email) => void QZ.forms.resetSheet?.({ email }), mail);
  await press(page, 'Получить код');
  await press(page, 'Другая почта');
  await press(page, 'Получить код');
  await tells(page, 'Не так часто');
  await tells(page, 'Новый код через');
  await type(page, { code: lastCode(dataDir, mail), pw: 'новый пароль 8', pw2: 'новый пароль 8' });
  const label = await sheet(page).evaluate(async (root) => {
    const button = root.querySelector<HTMLElement>('.btn.primary');
    button?.click();
    while (!root.querySelector('.warnbox')) await new Promise((go) => setTimeout(go));
    button?.click();
    return button?.innerText;
  });
  expect(label).toBe('Удалить копию и сменить пароль');
  await press(page, 'Удалить копию и сменить пароль');
  await waitForToast(page, 'Пароль изменён');
});
