// @vitest-environment happy-dom
import { describe, expect, it, vi } from 'vitest';
import { replaceStoredAccount } from '../../account/client/account-record';
import { generateDataKey } from '../../account/encryption/password';
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { createClosedDay, createCoin, createDiary, createOperation } from '../../diary/fixture';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import { setCachedRegistry } from '../../diary/registry/portfolio-registry';
import { changeDeviceSettings, getDeviceSettings } from '../../foundation/device-settings';
import { deepCopy } from '../../foundation/helpers';
import { i18n, T } from '../../foundation/i18n';
import { store } from '../../foundation/store';
import { sleep } from '../../foundation/time/waiting';
import { applyBackup } from './apply';

vi.stubGlobal('fetch', () => Promise.reject(new Error('silent')));

it.each([
  ['are rechecked when an earlier version wrote it', {}, {}, true],
  ['aren’t rechecked when the synchronisation restores it', {}, { live: true }, false],
  ['aren’t rechecked when this version wrote it', { closes: 'graded' }, {}, false],
])('the closing prices of a restored backup %s', async (_, writer, how, doubted) => {
  engine.set(createDiary({}));
  const assets = [createCoin('AAPL', { source: 'tv', tv: 'NASDAQ:AAPL', cur: 'USD' })];
  const db = createDiary({ assets, days: [createClosedDay('2024-03-04', { AAPL: 190 }, { rules: 3 })] });
  await applyBackup({ ...writer, db }, how);
  await app.fillDayPrices();
  expect(engine.get()?.days[0]?.awaits).toEqual(doubted ? ['AAPL'] : undefined);
});

async function lookedThrough() {
  await app.fillDayPrices();
  const [day] = engine.get()?.days ?? [];
  return [day?.rules, day?.awaits];
}

it('days brought back by a page of an earlier version are rechecked only once, but days restored from a backup are rechecked again', async () => {
  const assets = [createCoin('AAPL', { source: 'tv', tv: 'NASDAQ:AAPL', cur: 'USD' })];
  const db = () => createDiary({ assets, days: [createClosedDay('2024-03-04', { AAPL: 190 }, { rules: 2 })] });
  engine.set(db());
  expect(await lookedThrough()).toEqual([3, ['AAPL']]);
  engine.set(db());
  expect(await lookedThrough()).toEqual([2, undefined]);
  await applyBackup({ closes: 'graded', db: db() });
  expect(await lookedThrough()).toEqual([3, ['AAPL']]);
});

const alert = (id: string, fields = {}) => ({ id, enabled: true, type: 'value', cond: 'above', value: 5, ...fields });

const file = () => {
  const db = createDiary({ pfId: 'pfile', alerts: [alert('own', { pf: 'pfile' }), alert('btc', { type: 'price' })] });
  const heard = { '2024-03-04': { RUB: { rate: 90 } } };
  Object.assign(db.settings, { portfolioName: 'Из файла', kpiCat: 'BTC', displayCur: 'EUR', heard });
  Object.assign(db.settings, { paper: { balance: 1 } });
  return db;
};

/**
 * Restores the same backup file twice on a device that has portfolios with these ids. Returns the alerts and some
 * settings of the open diary afterwards.
 */
const restored = async (...ids: string[]) => {
  const open = createDiary({ alerts: [alert('eth', { type: 'price' }), alert('own', { pf: 'pother' })] });
  Object.assign(open.settings, { displayCur: 'KZT', kpiCat: 'ETH' });
  engine.set(open);
  setCachedRegistry({ v: 1, current: 'main', list: ids.map((id) => ({ id, name: `Мой ${id}`, created: 0 })) });
  await applyBackup(file());
  await applyBackup(file());
  const { alerts, settings } = engine.get() ?? createDiary();
  const { portfolioName, kpiCat, displayCur, heard, paper } = settings;
  const about = (alerts as StoredAlertRule[]).map(({ id, pf }) => [id, pf]);
  return { about, portfolioName, kpiCat, displayCur, paper, heard: Object.keys(heard ?? {}) };
};

describe('a backup file of one portfolio', () => {
  it('replaces only the open portfolio when there are several, keeps the app’s settings, and adds the alert on the portfolio’s value', async () => {
    expect(await restored('main', 'pother')).toEqual({
      about: [
        ['eth', undefined],
        ['own', 'pother'],
        ['own-main', 'main'],
      ],
      portfolioName: 'Мой main',
      kpiCat: 'BTC',
      displayCur: 'KZT',
      paper: undefined,
      heard: ['2024-03-04'],
    });
  });

  it('replaces the whole diary when there is only one portfolio, and its alert then watches that portfolio', async () => {
    expect(await restored('main')).toEqual({
      about: [
        ['own', 'main'],
        ['btc', undefined],
      ],
      portfolioName: 'Из файла',
      kpiCat: 'BTC',
      displayCur: 'EUR',
      paper: { balance: 1 },
      heard: ['2024-03-04'],
    });
  });
});

it('a restore finishes only after the translations of the backup’s language are loaded', async () => {
  i18n.add('en', { 'Данные восстановлены': 'Data restored' });
  i18n.readFile = async () => {
    await sleep(20);
    return { [i18n.hash('Data restored')]: 'Dane przywrócone' };
  };
  const db = createDiary();
  db.settings.lang = 'pl';
  await applyBackup({ db });
  expect(T('Данные восстановлены')).toBe('Dane przywrócone');
});

/**
 * Returns the open diary's settings as JSON, without the errors of exchange rate requests, which depend on the network.
 */
const settings = () => JSON.stringify({ ...engine.get()?.settings, fxErr: null });

it('a restore finishes once the diary is stored with everything that the app adds to it, so that no later write is needed', async () => {
  engine.set(createDiary());
  let stored = '';
  vi.spyOn(store, 'saveNow').mockImplementation(() => Boolean((stored = settings())));
  vi.spyOn(store, 'written').mockResolvedValueOnce(true).mockResolvedValue(false);
  expect(
    await applyBackup({ db: createDiary({ ops: [createOperation('2024-03-04', 'note', { note: 'restored' })] }) }),
  ).toBe(true);
  vi.restoreAllMocks();
  expect([engine.get()?.ops.map(({ note }) => note), settings()]).toEqual([['restored'], stored]);
});

const CHOSEN = { alertWatch2: true, netRoute: 'server', keepScreenOn: true };
const CHOSEN_ELSEWHERE = { alertWatch2: false, netRoute: 'direct', keepScreenOn: false };

it.each([
  [
    'a device keeps its own settings, also those of the time when all devices shared them',
    {},
    { ...CHOSEN, lastBackup: 2 },
  ],
  ['a new device begins with the latest choice on any device', { assets: [] }, CHOSEN_ELSEWHERE],
])('when a copy from another device arrives, %s', async (_, fields, expected) => {
  const open = createDiary({ pfId: 'main', lastBackup: 2, ...fields });
  Object.assign(open.settings, CHOSEN);
  engine.set(open);
  setCachedRegistry({ v: 1, current: 'main', list: [{ id: 'main', name: 'Основной', created: 0 }] });
  const db = deepCopy(open);
  changeDeviceSettings(db, CHOSEN_ELSEWHERE);
  db.lastBackup = 1;
  await applyBackup({ closes: 'graded', db }, { cloud: true, live: true });
  expect(getDeviceSettings(requireOpenDiary())).toMatchObject(expected);
});

it('before a backup file replaces the diary of a signed-in user, the diary is stored as a recovery copy', async () => {
  vi.spyOn(store, 'bigNames').mockResolvedValue([]);
  vi.spyOn(store, 'loadBig').mockResolvedValue(null);
  vi.stubGlobal('QZ_SERVER_BASE', 'https://server.example');
  replaceStoredAccount({ token: 'a', user: { id: 'ida', kind: 'account' }, key: generateDataKey(), sync: {} });
  const saved = vi.spyOn(store, 'saveBig').mockResolvedValue(true);
  const db = createDiary({ ops: [createOperation('2024-03-04', 'deposit')] });
  engine.set(db);
  await applyBackup({ db });
  expect(saved).toHaveBeenCalledWith('qz-cloud-recovery-ida', {
    items: [expect.objectContaining({ source: 'local', counts: { days: 0, ops: 1, portfolios: 1 } })],
  });
  // A full storage prevents only the recovery copy.
  saved.mockResolvedValue(false);
  expect(await applyBackup({ db })).toBe(true);
});
