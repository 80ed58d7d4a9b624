/*
 * Checks which source is named for a currency's rate when the central bank is the chosen source.
 */
import { expect, it } from 'vitest';
import { createDiary } from '../diary/fixture';
import { engine } from '../diary/engine';
import { getExchangeRateSourceName } from './texts';

const told = (src: string) => ({ cb: { value: 9, date: '2026-12-17', src } });

it('an exchange rate’s source is the bank, or the market if its rate was used or the bank has no past rates', () => {
  const doc = createDiary({});
  doc.settings.fxLive = { KZT: told('nbk'), TJS: told('yahoo') };
  engine.set(doc);
  // KZT and TJS have a stored `src`, which wins; EUR and GEL fall back to
  // `getBankOrMarketRateSource`.
  expect(['KZT', 'TJS', 'EUR', 'GEL'].map((code) => getExchangeRateSourceName(code, 'cbr'))).toEqual([
    'Нацбанк Казахстана',
    'Yahoo Finance',
    'Yahoo Finance',
    'Нацбанк Грузии',
  ]);
});
