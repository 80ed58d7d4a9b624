// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createClosedDay, createDiary, createOperation } from '../../diary/fixture';
import { startTestApp } from '../test-app-fixture';

/**
 * Starts the app with an open page. `steps` records in which order the diary is saved, the figures are computed and the
 * page is updated.
 */
async function start() {
  document.body.innerHTML = '<div id="app"><main id="view"></main></div><div id="toast-root"></div>';
  const doc = createDiary({
    ops: [createOperation('2024-03-04', 'deposit', { asset: 'BTC', qty: 1, price: 50_000 })],
    days: [createClosedDay('2024-03-05', { BTC: 50_000 })],
  });
  Object.assign(doc.settings, { fxMode: 'cbr', curList: ['USD', 'RUB', 'KZT'], quotes: [] });
  const started = await startTestApp(doc);
  const { app, QZ, market } = started;
  const { store } = await import('../../foundation/store');
  const { views } = await import('../views');
  await import('../quotes/quotes-editor');

  const steps: string[] = [];
  const note = (step: string) => (): void => void steps.push(step);
  market.rates = [{ d: '2024-03-05', v: 450 }];
  views['overview'] = { render: note('drawn'), update: note('renewed'), destroy() {} };
  app.applySettings();
  app.go('overview');
  steps.length = 0;
  vi.mocked(store.save).mockImplementation(note('written'));
  vi.spyOn(store, 'written').mockResolvedValue(true);
  QZ.on('live', note('figures'));
  return { ...started, steps };
}

type Started = Awaited<ReturnType<typeof start>>;

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2024-03-06T12:00') });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it.each<[string, (started: Started) => unknown, string[]]>([
  ['another skin', ({ app }) => app.setSkin('winter'), ['written', 'drawn', 'figures', 'renewed']],
  ['another language', ({ app }) => app.setLanguage('en'), ['written', 'drawn', 'figures', 'renewed']],
  ['another money', async () => (await import('../vc')).vc.cycleCur(), ['written', 'figures', 'drawn']],
  ['rates of closed days', ({ app }) => app.backfillFx(), ['written', 'figures', 'drawn']],
  [
    'a rate of now',
    async ({ app, QZ, steps }) => {
      const { cb } = await import('../../market/rates/cb');
      vi.mocked(cb.today).mockResolvedValue({ value: 91, date: '', ts: Date.now(), src: 'cbr' });
      QZ.on('fx:changed', () => steps.push(`a page hears of ${app.live?.fx}`));
      await app.refreshFx();
    },
    ['written', 'figures', 'renewed', 'a page hears of 91'],
  ],
  [
    'the base of a day',
    async ({ app, QZ, steps }) => {
      QZ.on('quotes', () => steps.push('quotes'));
      await app.pullDayOpens(['BTCUSDT']);
    },
    ['figures', 'renewed', 'quotes'],
  ],
])('%s: the steps that follow run in order', async (_name, change, expected) => {
  const started = await start();
  await change(started);
  expect(started.steps).toEqual(expected);
});

it('quotes of an edited list are requested at once', async () => {
  const { QZ } = await start();
  const { tv } = await import('../../market/shares/tv');
  QZ.forms?.quotesEditor?.();
  document.querySelector<HTMLElement>('[data-act=reset]')?.click();
  document.querySelector<HTMLElement>('.sheet .primary')?.click();
  expect(vi.mocked(tv.quotes).mock.calls[0]?.[0]).toContain('SP:SPX');
});
