import { afterEach, expect, test, vi } from 'vitest';
import { state } from '../../app/state';
import { engine } from '../../diary/engine';
import { createClosedDay, createDiary, createOperation } from '../../diary/fixture';
import { renderStrip } from '../newspaper/strip';
import { getPortfolioScore, renderScoreboard } from './score';

afterEach(() => void vi.useRealTimers());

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
