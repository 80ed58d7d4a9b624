// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { startApp } from '../../app/fixture';
import { diary } from '../../diary/fixture';

it('what a person begins with keeps its hour in another city, also with another amount', async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 11, 29, 19, 1), toFake: ['Date'] });
  vi.stubEnv('TZ', 'Europe/Moscow');
  await startApp(diary());
  const { engine } = await import('../../diary/engine');
  const { depositCash } = await import('./cash');
  const typed = depositCash(100, null);
  vi.setSystemTime(Date.UTC(2026, 11, 29, 19, 5));
  const corrected = depositCash(250, typed);
  vi.stubEnv('TZ', 'America/New_York');
  expect([corrected?.qty, corrected?.d, engine.opTime(corrected)]).toEqual([250, '2026-12-29', '22:01']);
});
