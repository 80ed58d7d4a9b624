/**
 * The tests of the diary in Firefox and WebKitGTK. Each test begins in the browser profile `own`, with the data that
 * the previous tests have left there.
 */
import assert from 'node:assert/strict';
import type { Namespace } from '../../src/foundation/qz';
import { createRandomEmail } from '../../tests/test-accounts';
import { getLastCode } from '../../tests/sent-emails';
import type { BrowserKind } from './browsers';
import type { BrowserDevice } from './browser-device';
import { addDeposit, listOperations, provideFile, waitForToast, clickButton, fillField } from './user-steps';

/**
 * Exists only in the page: functions given to `run` and `waitUntil` travel there as source text,
 * while code that runs in this process can't use it.
 */
declare const QZ: Required<Namespace>;

const PASSWORD = 'тихая гавань 7';

/**
 * Has to run first, because it clicks through the setup of a profile without data. The reload
 * makes the final list come from stored data, not from the page's memory.
 */
async function testFirstStart(device: BrowserDevice): Promise<void> {
  await device.open('own');
  for (const name of ['Начать с нуля', 'Крипто', 'Далее', 'Далее']) await clickButton(device, name);
  await fillField(device, '.setup-cash input', '1000');
  for (const name of ['Готово', 'Открыть портфель']) await clickButton(device, name);
  await device.reload();
  // The space before the amount matters: ` 21000 USDT ` wouldn't match.
  assert.match(String(await listOperations(device)), / 1000 USDT /);
}

async function testEntry(device: BrowserDevice): Promise<void> {
  await device.open('own');
  const before = await addDeposit(device, 251);
  await device.reload();
  assert.deepEqual(await listOperations(device), before);
  // `open` kills the running browser first, so this second comparison covers an abrupt end, the
  // one above only a reload.
  await device.open('own');
  assert.deepEqual(await listOperations(device), before);
}

async function testKilledStorage(device: BrowserDevice): Promise<void> {
  await device.open('own');
  await device.killStorageProcess();
  // The page hasn't been reloaded since the kill, so this deposit comes from a page that has lost
  // its storage process.
  const before = await addDeposit(device, 252);
  await device.open('own');
  assert.deepEqual(await listOperations(device), before);
}

async function testBackupFile(device: BrowserDevice): Promise<void> {
  await device.open('own');
  const before = await addDeposit(device, 253);
  await device.run(() => QZ.forms.dataSheet?.());
  await clickButton(device, 'Резервная копия');
  // The text must be read before `restored` opens, because `waitForDownload` searches the folder
  // of the open profile.
  const copy = await device.waitForDownload(/^Jovimar-.*\.json$/);

  await device.open('restored');
  await provideFile(device, copy);
  for (const name of ['Есть резервная копия', 'Восстановить']) await clickButton(device, name);
  await waitForToast(device, 'Данные восстановлены');
  await device.reload();
  assert.deepEqual(await listOperations(device), before);
}

async function testAccountCopy(device: BrowserDevice, dataDir: string): Promise<void> {
  const mail = createRandomEmail();
  const enterWith = async (mode: 'register' | 'login', fields: readonly string[], button: string): Promise<void> => {
    await device.run((wanted) => QZ.forms.authSheet?.({ mode: wanted }), mode);
    await fillField(device, '[data-f=mail]', mail);
    for (const field of fields) await fillField(device, `[data-f=${field}]`, PASSWORD);
    await clickButton(device, button);
    // The code is read only when the page asks for it. At login, the address already has a code
    // from the registration, and reading too early could return that one.
    await device.waitUntil('The question for the code', () => document.querySelector('[data-f=code]') !== null);
    await fillField(device, '[data-f=code]', getLastCode(dataDir, mail));
  };
  await device.open('own');
  await enterWith('register', ['pw', 'pw2'], 'Получить код');
  await waitForToast(device, 'данные сохранены в аккаунт');
  const before = await addDeposit(device, 254);
  // The deposit must reach the account before the next `open` kills this browser, or the second
  // profile would restore a copy without it. A reported error only prolongs the wait, but a
  // rejected `check` fails the test at once.
  await device.waitUntil('A copy in the account', async () => {
    await QZ.cloud.check();
    const { dirty, error } = QZ.cloud.status();
    return !dirty && !error;
  });

  await device.open('signed-in');
  await enterWith('login', ['pw'], 'Войти');
  await waitForToast(device, 'Данные восстановлены из аккаунта');
  assert.deepEqual(await listOperations(device), before);
}

/**
 * The order of the keys is the order of the tests. Without `storage` the spread adds nothing, so
 * Firefox gets four tests and WebKitGTK five.
 */
export const createDiaryTests = ({
  storage,
}: BrowserKind): Record<string, (device: BrowserDevice, dataDir: string) => Promise<void>> => ({
  'a first start': testFirstStart,
  'an entry, a reload and a kill': testEntry,
  ...(storage && { 'an entry after the storage’s process has ended, and a kill': testKilledStorage }),
  'a backup file, restored elsewhere': testBackupFile,
  'the account’s copy on a second device': testAccountCopy,
});
