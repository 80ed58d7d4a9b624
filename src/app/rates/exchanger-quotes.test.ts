// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createClosedDay, createDiary, createOperation } from '../../diary/fixture';
import type { ExchangerQuote } from '../../diary/types';
import { HOUR, MINUTE } from '../../foundation/time/durations';
import { startTestApp } from '../test-app-fixture';

const YESTERDAY = '2024-03-05';
const SAID_AT = new Date(`${YESTERDAY}T13:10`).getTime();

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2024-03-06T08:30') });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const marketAt = (moment: number): number => (moment > SAID_AT + HOUR / 2 ? 99.96 : 98);

/**
 * Starts the app in the morning. Yesterday exchangers quoted 100 rubles for a dollar at a market rate of 98, which rose
 * to 99.96 by midnight. `word` has further fields of this quote.
 */
async function morning(word: Partial<ExchangerQuote>) {
  const doc = createDiary({
    ops: [createOperation('2024-03-04', 'deposit', { asset: 'USDT', qty: 1000, price: 1 })],
    days: [createClosedDay('2024-03-04', {})],
  });
  Object.assign(doc.settings, { fxMode: 'bestchange', fxBest: { at: Date.now(), sell: { rate: 103 }, market: 100 } });
  doc.settings.heard = { [YESTERDAY]: { RUB: { rate: 100, buy: 102, ...word } } };
  const started = await startTestApp(doc);
  const { yahoo } = await import('../../market/shares/yahoo');
  const history = vi.mocked(yahoo.history);
  const tellHours = () =>
    history.mockImplementation(async (_symbol, tf, from) => {
      const length = tf === '1h' ? HOUR : HOUR / 4;
      const starts = Array.from({ length: 1000 }, (_, n) => Math.ceil(from / length) * length + n * length);
      return starts.filter((t) => t < Date.now()).map((t) => [t, 0, 0, 0, marketAt(t + length), null]);
    });
  const said = () => [doc.days.at(-1)?.fx, doc.days.at(-1)?.fxBuy];
  return { ...started, doc, history, tellHours, said };
}

it.each<[string, Partial<ExchangerQuote>, number]>([
  ['goes to that day’s midnight with the market', { market: 98 }, 102],
  ['does so, too, where only the moment is known at which it was said', { at: SAID_AT }, 102],
  ['stays where nobody knows that', {}, 100],
  ['stays where it has come there already', { market: 98, over: true }, 100],
])('an exchanger quote of a day %s', async (_, word, expected) => {
  const { app, said, tellHours } = await morning(word);
  tellHours();
  for (const _ of ['at once', 'once more']) {
    await app.closeMissing();
    vi.advanceTimersByTime(HOUR);
    expect(said()).toEqual([expect.closeTo(expected), expect.closeTo(expected * 1.02)]);
  }
});

it('a day that closed while the market was silent gets its adjusted exchanger quote as soon as the market responds', async () => {
  const { app, QZ, market, said, history, tellHours } = await morning({ market: 98 });
  market.rates = [{ d: YESTERDAY, v: 97 }];
  await app.closeMissing();
  expect(said()).toEqual([100, 102]);
  const { updatePastExchangeRates } = await import('../live/slow-loop');
  for (let minute = 0; minute < 60; minute++) {
    vi.advanceTimersByTime(MINUTE);
    await updatePastExchangeRates();
  }
  expect(history.mock.calls.length).toBeLessThan(12);
  tellHours();
  QZ.emit('net:online');
  await updatePastExchangeRates();
  expect(said()).toEqual([expect.closeTo(102), expect.closeTo(104.04)]);
});

it('closing a day waits for exchanger quotes that are still being adjusted to midnight', async () => {
  const { app, said, tellHours } = await morning({ market: 98 });
  tellHours();
  const { adjustExchangerQuotesToMidnightRates } = await import('./exchanger-quotes');
  const first = adjustExchangerQuotesToMidnightRates();
  await app.closeMissing();
  expect(said()).toEqual([expect.closeTo(102), expect.closeTo(104.04)]);
  await first;
});
