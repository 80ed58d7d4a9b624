// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { startTestApp } from '../../app/fixture';
import { diary } from '../../diary/fixture';

it('a language brings the money of its country, until the person has chosen some', async () => {
  const doc = diary();
  await startTestApp(doc);
  const { chooseLanguage } = await import('./local-money');
  const offered = (lang: string) => {
    chooseLanguage(lang);
    return doc.settings.curList.join(' ');
  };
  expect(['de', 'kk', 'en'].map(offered)).toEqual(['USD EUR BTC', 'USD KZT BTC', 'USD RUB BTC']);
  doc.settings.displayCur = 'RUB';
  expect(offered('pl')).toBe('USD RUB BTC');
});
