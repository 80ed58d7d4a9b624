// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { closed, coin, diary, op } from '../../diary/fixture';
import type { Diary } from '../../diary/types';
import type { TvQuote } from '../../market/types';
import { startApp } from '../fixture';

const SHARE = coin('AAPL', { source: 'tv', tv: 'NASDAQ:AAPL', cur: 'USD', sym: null });
const deposit = op('2024-03-04', 'deposit', { asset: 'USDT', qty: 1000, price: 1 });
const share = op('2024-03-04', 'deposit', { asset: 'AAPL', qty: 1, price: 190 });
const at = (text: string): number => new Date(text).getTime();

function holding(ops: Diary['ops']): Diary {
  const doc = diary({ ops: structuredClone(ops), days: [closed('2024-03-04', { AAPL: 190 })] });
  if (ops.includes(share)) doc.assets.push({ ...SHARE });
  return doc;
}

beforeEach(() => {
  vi.useFakeTimers({ now: at('2024-03-05T12:00Z') });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

// The session of the 5th ends at 21:00 UTC, that of the 6th begins at 14:30.
it.each([
  ['Europe/London', '2024-03-06T22:30', 210, 'the session began after midnight'],
  ['Europe/London', '2024-03-06T09:00', 220, 'nobody has traded since'],
  ['Australia/Sydney', '2024-03-06T10:40', 210, 'the night’s session is today’s'],
  ['Australia/Sydney', '2024-03-06T12:10', 210, 'and stays so when the exchange’s date is over'],
  ['Asia/Kolkata', '2024-03-06T00:20', 0, 'it goes on over midnight: only its quarters of an hour tell'],
])('in %s at %s a quote says that yesterday ended at %s: %s', async (zone, time, expected, _why) => {
  vi.stubEnv('TZ', zone);
  vi.setSystemTime(at(time));
  const { app } = await startApp(holding([deposit, share]));
  const { quotedClose } = await import('./midnight-prices');
  const quote = { p: 220, ch: 220 / 210 - 1, cur: 'USD', ts: Date.now(), tradedAt: 0 } as TvQuote;
  app.tvq['NASDAQ:AAPL'] = quote;
  expect(Math.round(quotedClose(SHARE, '2024-03-05')?.p ?? 0)).toBe(expected);
});

it('where New York trades at midnight, a day ends at the price of that quarter of an hour', async () => {
  vi.stubEnv('TZ', 'Asia/Kolkata');
  vi.setSystemTime(at('2024-03-06T00:20'));
  const doc = holding([deposit, share]);
  const { app, market } = await startApp(doc);
  const { yahoo } = await import('../../market/shares/yahoo');
  const first = Date.parse('2024-03-05T14:30Z');
  vi.mocked(yahoo.history).mockImplementation(async (_symbol, tf) => {
    if (tf !== '15m') throw new Error('silent');
    return Array.from({ length: 17 }, (_, n) => [first + n * 900_000, 0, 0, 0, 200 + n, null]);
  });
  market.share = 250;
  await app.tvTick();
  await app.closeMissing();
  // The sixteenth ends at 18:30 UTC.
  expect(doc.days.at(-1)).toMatchObject({ d: '2024-03-05', assets: { AAPL: { p: 215 } } });
});

it('after days of sleep no change stands there until they are closed', async () => {
  vi.setSystemTime(at('2024-03-06T09:00'));
  const { app, market } = await startApp(
    holding([deposit, op('2024-03-04', 'deposit', { asset: 'BTC', qty: 1, price: 50_000 })]),
  );
  void app.tick(true);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(app.catchingUp).toBe(false);
  vi.setSystemTime(at('2024-03-11T09:00'));
  market.delay = 5000;
  app.refreshLive();
  expect(app.catchingUp).toBe(true);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(app.catchingUp).toBe(false);
});
