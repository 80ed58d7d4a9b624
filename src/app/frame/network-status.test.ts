// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import { QZ } from '../../foundation/qz';
import { state } from '../state';
import { getNetworkStatus } from './network-status';

afterEach(() => {
  vi.unstubAllGlobals();
});

it.each<[expected: string, device: boolean, server: boolean | null | undefined, prices: boolean | null]>([
  ['off', false, true, true],
  ['on', true, true, false],
  ['part', true, false, true],
  ['off', true, false, null],
  ['off', true, null, false],
  ['wait', true, null, true],
  ['on', true, undefined, true],
  ['off', true, undefined, false],
  ['wait', true, undefined, null],
])('is "%s": device online %s, server answers %s, prices come %s', (expected, onLine, answers, online) => {
  vi.stubGlobal('navigator', { onLine });
  Object.assign(QZ, { server: { enabled: () => answers !== undefined, connected: () => answers } });
  Object.assign(state, { online });
  expect(getNetworkStatus()).toBe(expected);
});
