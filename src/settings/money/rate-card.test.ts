// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { currency } from '../../market/currency';
import { loadExchangerCurrenciesOnce } from './banks';
import { renderExchangeRateCard } from './rate-card';

const render = (): string => String(renderExchangeRateCard('AMD', false));

test('of a currency that exchangers no longer trade, the settings name the rate that the portfolio has', async () => {
  vi.spyOn(currency, 'bestCurrencies').mockResolvedValue([{ cur: 'RUB', banks: 1 }]);
  await loadExchangerCurrenciesOnce();
  const doc = engine.newDb();
  engine.set(doc);
  engine.setFiatCfg('AMD', { src: 'bestchange', bank: 5, bankName: 'Bank' });
  const official = { value: 380, date: '2026-12-23', ts: Date.now(), src: 'cba' };

  doc.settings.fxLive = { AMD: { cb: official } };
  expect([engine.rate('AMD'), render()]).toEqual([380, expect.stringContaining('портфель считается по курсу')]);
  doc.settings.fxLive = { AMD: { cb: { ...official, beside: 400 } } };
  expect([engine.rate('AMD'), render()]).toEqual([400, expect.stringContaining('меняется вместе с рынком')]);
});
