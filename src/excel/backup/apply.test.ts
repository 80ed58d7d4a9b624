// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import { closed, coin, diary } from '../../diary/fixture';
import { i18n, T } from '../../foundation/i18n';
import { pause } from '../../foundation/time/waiting';
import { applyBackup } from './apply';

vi.stubGlobal('fetch', () => Promise.reject(new Error('silent')));

it.each([
  ['are looked up once more: an earlier version may have joined them with what it knew worse', {}, {}, true],
  ['stay where it comes by itself: the account’s client has doubted what is new', {}, { live: true }, false],
  ['stay where this version wrote it', { closes: 'graded' }, {}, false],
])('the closes of a copy %s', async (_, writer, how, doubted) => {
  engine.set(diary({}));
  const assets = [coin('AAPL', { source: 'tv', tv: 'NASDAQ:AAPL', cur: 'USD' })];
  const db = diary({ assets, days: [closed('2024-03-04', { AAPL: 190 }, { rules: 3 })] });
  await applyBackup({ ...writer, db }, how);
  await app.fillDayPrices();
  expect(engine.get()?.days[0]?.awaits).toEqual(doubted ? ['AAPL'] : undefined);
});

async function lookedThrough() {
  await app.fillDayPrices();
  const [day] = engine.get()?.days ?? [];
  return [day?.rules, day?.awaits];
}

it('a page of an earlier version may bring a day back, and the two don’t correct each other without end; out of a backup it is looked through anew', async () => {
  const assets = [coin('AAPL', { source: 'tv', tv: 'NASDAQ:AAPL', cur: 'USD' })];
  const db = () => diary({ assets, days: [closed('2024-03-04', { AAPL: 190 }, { rules: 2 })] });
  engine.set(db());
  expect(await lookedThrough()).toEqual([3, ['AAPL']]);
  engine.set(db());
  expect(await lookedThrough()).toEqual([2, undefined]);
  await applyBackup({ closes: 'graded', db: db() });
  expect(await lookedThrough()).toEqual([3, ['AAPL']]);
});

it('is done when the copy’s own language has come, in which that is told', async () => {
  i18n.add('en', { 'Данные восстановлены': 'Data restored' });
  i18n.readFile = async () => {
    await pause(20);
    return { [i18n.hash('Data restored')]: 'Dane przywrócone' };
  };
  const db = diary();
  db.settings.lang = 'pl';
  await applyBackup({ db });
  expect(T('Данные восстановлены')).toBe('Dane przywrócone');
});
