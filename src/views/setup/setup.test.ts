// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { createDiary } from '../../diary/fixture';
import { engine } from '../../diary/engine';
import { emit } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { portfolioSetup } from './setup';

const isOffline = (): boolean => document.body.textContent.includes('Начать без аккаунта');

test('the setup warns that the server doesn’t respond only as long as that is so', async () => {
  const ping = vi.fn<() => Promise<boolean>>();
  Object.assign(QZ, { server: { ping, oauthProviders: () => ({}), enabled: () => true } });
  engine.set(createDiary());
  ping.mockResolvedValue(false);
  portfolioSetup.open('start');
  await vi.waitUntil(isOffline);
  ping.mockResolvedValue(true);
  emit('server:conn', true);
  await vi.waitUntil(() => !isOffline());
  expect(portfolioSetup.isOpen()).toBe(true);
});
