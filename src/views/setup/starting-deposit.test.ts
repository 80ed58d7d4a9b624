// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { startTestApp } from '../../app/test-app-fixture';
import { createDiary } from '../../diary/fixture';
import type { SetupWizard } from './setup-wizard';

it('the starting deposit keeps its local time in another time zone, also after its amount was corrected', async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 11, 29, 19, 1), toFake: ['Date'] });
  vi.stubEnv('TZ', 'Europe/Moscow');
  await startTestApp(createDiary());
  const { engine } = await import('../../diary/engine');
  const { replaceStartingDeposit } = await import('./starting-deposit');
  const typed = replaceStartingDeposit(100, null);
  vi.setSystemTime(Date.UTC(2026, 11, 29, 19, 5));
  const corrected = replaceStartingDeposit(250, typed);
  vi.stubEnv('TZ', 'America/New_York');
  expect([corrected?.qty, corrected?.d, engine.opTime(corrected)]).toEqual([250, '2026-12-29', '22:01']);
});

it.each([
  ['PLN', '≈ 73 910,00 zł'],
  ['BTC', '≈ 0,400000 ₿'],
  ['USD', undefined],
])(
  'the typed starting deposit is also shown in the display currency %s, unless that is the dollar',
  async (currency, worth) => {
    const doc = createDiary();
    Object.assign(doc.settings, { curList: ['USD', 'PLN', 'BTC'], displayCur: currency });
    const { app, engine } = await startTestApp(doc);
    const { NumberField } = await import('../../forms/fields/number-field');
    const { assetsStep } = await import('./steps/assets-step');
    engine.setFxLive('PLN', 'cb', { value: 3.6955, date: '', src: 'yahoo', ts: Date.now() });
    app.prices['__BTC'] = { p: 50_000, ts: Date.now() };
    const field = new NumberField(20_000, String);
    document.body.innerHTML = String(assetsStep.renderBody({ cashField: field, deposit: null } as SetupWizard));
    const said = document.querySelector('.setup-cash [role=status]')?.textContent.replaceAll('\u00a0', ' ');
    expect(said).toBe(worth);
  },
);
