// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { coin, diary } from '../../diary/fixture';
import type { Asset, FiatConfig } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import { startApp } from '../fixture';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2024-03-10T10:00') });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const own = (manual: number): FiatConfig => ({ src: 'manual', manual });

/** Somebody enters what he bought days ago. */
async function begun(code: string, countedBy: FiatConfig, assets: Asset[] = []) {
  const doc = diary();
  doc.assets.push(...assets);
  Object.assign(doc.settings, { fxBestOffered: true, curList: ['USD', 'RUB', 'KZT'], displayCur: code });
  const { app, engine, market } = await startApp(doc);
  market.rates = [7, 8, 9].map((n) => ({ d: `2024-03-0${n}`, v: 84 + n }));
  engine.setFiatCfg(code, countedBy);
  const buy = async (d: string): Promise<void> => {
    engine.addOp({ d, type: 'deposit', asset: 'BTC', qty: 1, price: 50_000 });
    await app.closeMissing();
  };
  await buy('2024-03-07');
  const rates = () => doc.days.map(({ fx, fxs }) => (code === 'RUB' ? fx : fxs?.[code]));
  return { app, engine, buy, rates };
}

it.each(['RUB', 'KZT'])('past days that were valued by a mistyped rate of %s follow its correction', async (code) => {
  const { app, engine, rates } = await begun(code, own(970));
  expect(rates()).toEqual([970, 970, 970]);
  engine.setFiatCfg(code, { manual: 97 });
  expect(rates()).toEqual([97, 97, 97]);
  await app.tick(true);
  expect(engine.retIn(app.live, code)).toBeCloseTo(0);
});

it('days on which a rate has held keep it, whatever is typed since', async () => {
  const { app, engine, buy, rates } = await begun('RUB', own(80));
  vi.setSystemTime(Date.now() + DAY);
  await app.closeMissing();
  engine.setFiatCfg('RUB', { manual: 950 });
  await buy('2024-03-05');
  expect(rates()).toEqual([950, 950, 80, 80, 80, 80]);
  engine.setFiatCfg('RUB', { manual: 95 });
  expect(rates()).toEqual([95, 95, 80, 80, 80, 80]);
});

it('so do all where the dollar has moved since the morning, and nothing was mistyped', async () => {
  const { engine, rates } = await begun('RUB', own(95));
  engine.setFiatCfg('RUB', { manual: 96.5 });
  expect(rates()).toEqual([95, 95, 95]);
});

it('a rate that has held is changed, not corrected, also by who has entered an earlier purchase that day', async () => {
  const { app, engine, buy, rates } = await begun('RUB', own(80));
  vi.setSystemTime(Date.now() + DAY);
  await app.closeMissing();
  await buy('2024-03-05');
  engine.setFiatCfg('RUB', { manual: 95 });
  expect(rates()).toEqual([80, 80, 80, 80, 80, 80]);
});

it('so do days whose operations have dollars by it', async () => {
  const share = coin('SBER', { source: 'tv', tv: 'MOEX:SBER', cur: 'RUB', sym: null });
  const { engine, rates } = await begun('RUB', own(970), [share]);
  engine.setFiatCfg('RUB', { manual: 97 });
  expect(rates()).toEqual([970, 970, 970]);
});

it('so do days of which a source had told the rate', async () => {
  const { engine, rates } = await begun('RUB', { src: 'cbr' });
  engine.setFiatCfg('RUB', own(93));
  engine.setFiatCfg('RUB', own(103));
  expect(rates()).toEqual([91, 92, 93]);
});
