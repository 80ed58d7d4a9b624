// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { startTestApp } from '../../app/test-app-fixture';
import { createDiary } from '../../diary/fixture';

it('choosing a language adds the currency of its country, until the user has chosen a currency', async () => {
  const doc = createDiary();
  await startTestApp(doc);
  const { changeLanguageAndCurrencies } = await import('./local-currency');
  const offered = (lang: string) => {
    changeLanguageAndCurrencies(lang);
    return doc.settings.curList.join(' ');
  };
  expect(['de', 'kk', 'en'].map(offered)).toEqual(['USD EUR BTC', 'USD KZT BTC', 'USD RUB BTC']);
  doc.settings.displayCur = 'RUB';
  expect(offered('pl')).toBe('USD RUB BTC');
});
