/** The tests that run in every browser. Each begins with the profiles that the previous one has left. */
import assert from 'node:assert/strict';
import type { Namespace } from '../../src/foundation/qz';
import { randomMail } from '../../tests/accounts';
import { lastCode } from '../../tests/letters';
import type { Kind } from './browsers';
import type { Device } from './device';
import { enter, entries, handOver, hear, press, type } from './steps';

declare const QZ: Required<Namespace>;

const PASSWORD = 'тихая гавань 7';

async function firstStart(device: Device): Promise<void> {
  await device.open('own');
  for (const name of ['Начать с нуля', 'Крипто', 'Далее', 'Далее']) await press(device, name);
  await type(device, '.setup-cash input', '1000');
  for (const name of ['Готово', 'Открыть портфель']) await press(device, name);
  await device.reload();
  assert.match(String(await entries(device)), / 1000 USDT /);
}

async function entry(device: Device): Promise<void> {
  await device.open('own');
  const before = await enter(device, 251);
  await device.reload();
  assert.deepEqual(await entries(device), before);
  await device.open('own');
  assert.deepEqual(await entries(device), before);
}

async function storageEnds(device: Device): Promise<void> {
  await device.open('own');
  await device.endStorage();
  const before = await enter(device, 252);
  await device.open('own');
  assert.deepEqual(await entries(device), before);
}

async function file(device: Device): Promise<void> {
  await device.open('own');
  const before = await enter(device, 253);
  await device.run(() => QZ.forms.dataSheet?.());
  await press(device, 'Резервная копия');
  const copy = await device.download(/^Jovimar-.*\.json$/);

  await device.open('restored');
  await handOver(device, copy);
  for (const name of ['Есть резервная копия', 'Восстановить']) await press(device, name);
  await hear(device, 'Данные восстановлены');
  await device.reload();
  assert.deepEqual(await entries(device), before);
}

async function account(device: Device, dataDir: string): Promise<void> {
  const mail = randomMail();
  const enterWith = async (mode: 'register' | 'login', fields: readonly string[], button: string): Promise<void> => {
    await device.run((wanted) => QZ.forms.authSheet?.({ mode: wanted }), mode);
    await type(device, '[data-f=mail]', mail);
    for (const field of fields) await type(device, `[data-f=${field}]`, PASSWORD);
    await press(device, button);
    await device.until('The question for the code', () => document.querySelector('[data-f=code]') !== null);
    await type(device, '[data-f=code]', lastCode(dataDir, mail));
  };
  await device.open('own');
  await enterWith('register', ['pw', 'pw2'], 'Получить код');
  await hear(device, 'данные сохранены в аккаунт');
  const before = await enter(device, 254);
  await device.until('A copy in the account', async () => {
    await QZ.cloud.check();
    const { dirty, error } = QZ.cloud.status();
    return !dirty && !error;
  });

  await device.open('signed-in');
  await enterWith('login', ['pw'], 'Войти');
  await hear(device, 'Данные восстановлены из аккаунта');
  assert.deepEqual(await entries(device), before);
}

export const story = ({ storage }: Kind): Record<string, (device: Device, dataDir: string) => Promise<void>> => ({
  'a first start': firstStart,
  'an entry, a reload and a kill': entry,
  ...(storage && { 'an entry after the storage’s process has ended, and a kill': storageEnds }),
  'a backup file, restored elsewhere': file,
  'the account’s copy on a second device': account,
});
