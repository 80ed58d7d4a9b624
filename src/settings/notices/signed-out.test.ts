// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import {
  resetSignedOutAccountSyncState,
  recordPortfolioCreatedWhileSignedOut,
  handleSessionEnded,
  replaceStoredAccount,
} from '../../account/client/account-record';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { SIGNED_OUT_TEXTS } from './signed-out';

const MERGES = 'Дневник больше не сохраняется в аккаунт. Войдите снова — записи объединятся.';
const ASKS = 'Без аккаунта данные хранятся только на этом устройстве.';
/**
 * The sync state before the session ends. Each row starts from it, and the last one adds an open
 * conflict.
 */
const agreed = { protocol: 2, rev: 3, hash: 'agreed' };
const conflict = { rev: 4, at: null, size: 0 };

// Each row holds a name, the sync state at sign-in, what happens after the session has ended, and
// the expected sentence. Deleting a portfolio that was itself created while signed out keeps the
// promise to merge; deleting 'main' withdraws it.
test.each([
  ['nothing was deleted', agreed, () => {}, MERGES],
  [
    'a portfolio was created and deleted',
    agreed,
    () => (recordPortfolioCreatedWhileSignedOut('new'), resetSignedOutAccountSyncState('new')),
    MERGES,
  ],
  [
    'an older portfolio was deleted',
    agreed,
    () => (recordPortfolioCreatedWhileSignedOut('new'), resetSignedOutAccountSyncState('main')),
    ASKS,
  ],
  ['a copy was restored', agreed, () => resetSignedOutAccountSyncState(), ASKS],
  ['a choice was still open', { ...agreed, conflict }, () => {}, ASKS],
])('the notice says at once whether the next sign-in merges both sides: %s', (_, sync, done, text) => {
  vi.spyOn(store, 'bigNames').mockResolvedValue([]);
  let shown = '';
  // The text is captured only when a 'notice' event arrives. A change that altered the sentence
  // without emitting the event would leave the old text in `shown` and fail the test.
  QZ.on('notice', () => (shown = SIGNED_OUT_TEXTS.so()));
  replaceStoredAccount({ token: 'one', user: { id: 'ida', kind: 'account' }, sync });
  handleSessionEnded();
  done();
  expect(shown).toBe(text);
});
