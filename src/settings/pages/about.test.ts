/*
 * Checks the platform names shown to the user, including the build number where Windows 11 begins
 * and a release without a build number.
 */
import { expect, test } from 'vitest';
import { describePlatform } from './about';

test.each([
  [{ platform: 'windows', release: '10.0.22000', arch: 'x64' }, 'Windows 11 · x64'],
  [{ platform: 'windows', release: '10.0.19045' }, 'Windows 10'],
  [{ platform: 'windows', release: '10' }, 'Windows 10'],
  [{ platform: 'android' }, 'Android'],
  [{ platform: 'web' }, 'Web'],
])('%j is called %s', (facts, name) => {
  expect(describePlatform(facts)).toBe(name);
});
