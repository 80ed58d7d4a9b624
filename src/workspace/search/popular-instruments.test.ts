import { expect, test, vi } from 'vitest';
import { createSimulatedMarket } from '../../../server/simulated';
import { net } from '../../foundation/net';
import { DAY } from '../../foundation/time/durations';
import { candles } from '../../market/candles';
import { AndroidAppRequiredError } from '../../market/shares/history';
import { POPULAR_INSTRUMENTS } from './popular-instruments';

/** Instruments for which only TradingView has candles. A browser can't load these candles, but the Android app can. */
const ELSEWHERE = ['CRYPTOCAP:TOTAL', 'CRYPTOCAP:BTC.D', 'MOEX:IMOEX', 'CME:XRP1!'];

test('each suggested index and future has candles in a browser, or its chart says that the Android app is needed', async () => {
  const market = createSimulatedMarket();
  vi.spyOn(net, 'request').mockImplementation(async (_, url = '') => {
    const { status, body } = await market({ method: 'GET', url, headers: {}, body: '' });
    return { status, text: body.toString() };
  });
  const [without, empty]: [string[], string[]] = [[], []];
  for (const [ticker] of [...POPULAR_INSTRUMENTS.index, ...POPULAR_INSTRUMENTS.futures]) {
    const asked = candles.direct(candles.instrument('tv', ticker), '1D', Date.now() - 30 * DAY);
    const found = await asked.catch((error: unknown) => error);
    if (found instanceof AndroidAppRequiredError) without.push(ticker);
    else if (!Array.isArray(found) || found.length < 10) empty.push(ticker);
  }
  expect([without, empty]).toEqual([ELSEWHERE, []]);
});
