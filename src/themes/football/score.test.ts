import { afterEach, expect, test, vi } from 'vitest';
import { state } from '../../app/state';
import { engine } from '../../diary/engine';
import { createClosedDay, createCoin, createDiary, createOperation } from '../../diary/fixture';
import { describeLeaders } from '../newspaper/quotes';
import { renderStrip } from '../newspaper/strip';
import { keepResultWhileCatchingUp } from '../stage/keep-result-while-catching-up';
import { getPortfolioScore, renderScoreboard } from './score';

afterEach(() => {
  vi.useRealTimers();
  state.catchingUp = false;
});

const text = (markup: unknown): string =>
  String(markup)
    .replace(/<[^>]*>/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();

test('neither the scoreboard nor the price strip shows the changes of assets while today’s change is unknown', () => {
  vi.setSystemTime('2024-03-10T12:00');
  const buy = { asset: 'BTC', qty: 1, price: 100, fund: 'ext' };
  engine.set(
    createDiary({
      ops: [createOperation('2024-03-09', 'buy', buy)],
      days: [createClosedDay('2024-03-09', { BTC: 100 })],
    }),
  );
  const live = engine.liveView({ BTC: { p: 110, ts: Date.now() } }, '2024-03-10');
  const told = (isUnknown: boolean) => {
    state.catchingUp = isUnknown;
    return [getPortfolioScore(live).up, text(renderScoreboard(live)), text(renderStrip(live)).split(': ').at(-1)];
  };
  expect(told(false)).toEqual([1, 'Растут 1 : 0 Падают', 'BTC 110,00 ▲10,0']);
  expect(told(true)).toEqual([0, 'Растут – : – Падают', 'BTC 110,00']);
});

test('a share that fell in rubles counts as falling for a user of rubles, although it rose in dollars', () => {
  vi.setSystemTime('2024-03-10T12:00');
  const shares = createCoin('SBER', { source: 'tv', tv: 'MOEX:SBER', cur: 'RUB', sym: null });
  const money = createCoin('RUB', { source: 'tv', tv: 'FX_IDC:RUBUSD', cur: 'USD', sym: null });
  const doc = createDiary({
    assets: [shares, money],
    ops: [
      createOperation('2024-03-09', 'buy', { asset: 'SBER', qty: 10, price: 3, fund: 'ext' }),
      createOperation('2024-03-09', 'deposit', { asset: 'RUB', qty: 5000 }),
    ],
    days: [createClosedDay('2024-03-09', { SBER: 3 }, { fx: 100 })],
  });
  Object.assign(doc.settings, { curList: ['USD', 'RUB'], displayCur: 'RUB', fxCbr: { value: 90, ts: Date.now() } });
  engine.set(doc);
  const live = engine.liveView({ SBER: { p: 285 / 90, ts: Date.now() } }, '2024-03-10');
  const describe = () => [text(renderScoreboard(live)), keepResultWhileCatchingUp(describeLeaders)(live)];
  expect(describe()).toEqual(['Растут 0 : 1 Падают', 'SBER отстаёт, −5,00%']);
  doc.settings.displayCur = 'USD';
  expect(describe()).toEqual(['Растут 2 : 0 Падают', 'RUB во главе роста, +11,11%']);
});
