// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { replaceStoredAccount, signOutOnThisDevice } from '../client/account-record';
import { explainPinResetWithoutAccount } from './reset-pin';

test('a device that has signed out isn’t told that it never knew an account', () => {
  const never = expect.stringContaining('в аккаунт не входило');
  expect(explainPinResetWithoutAccount()).toContainEqual(never);
  replaceStoredAccount({ token: 'token', user: { id: 'ida', kind: 'account' }, sync: {} });
  signOutOnThisDevice();
  expect(explainPinResetWithoutAccount()).not.toContainEqual(never);
});
