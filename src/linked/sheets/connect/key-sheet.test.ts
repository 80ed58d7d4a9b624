// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { createTestBackup } from '../../../account/merge/fixture';
import { mergeBackups } from '../../../account/merge/merge';
import { engine } from '../../../diary/engine';
import { native } from '../../../foundation/native';
import { createLinkedDiary, type LinkedDiary } from '../../fixture';
import { findExchangeKey, type VaultKey } from '../../vault/keys';
import { replaceKeyOfConnection } from './key-sheet';

vi.mock('../../../app/save', () => ({ saveDiaryNow: async () => true, saveDiaryLater() {} }));

function createKey(hint: string): VaultKey {
  return { id: `id of ${hint}`, ex: 'okx', hint };
}

test('each device reads the account with the key that was entered on it', async () => {
  let vault: VaultKey[] = [];
  vi.spyOn(native, 'has').mockReturnValue(true);
  vi.spyOn(native, 'sync').mockImplementation((call, id) => {
    if (call === 'vaultDelete') return (vault = vault.filter((key) => key.id !== id));
    return JSON.stringify(vault);
  });
  const findKeyIn = (diary: LinkedDiary, ...keys: VaultKey[]): string | undefined => {
    vault = keys;
    return findExchangeKey(diary.api)?.hint;
  };
  async function enterKey(diary: LinkedDiary, hint: string): Promise<void> {
    engine.set(diary);
    vault.push(createKey(hint));
    await replaceKeyOfConnection(diary.api, { key: createKey(hint), acct: '7', removeFromVault() {} });
  }

  const phone = createLinkedDiary('okx', { hint: 'phone' });
  const computer = structuredClone(phone);
  expect(findKeyIn(computer)).toBeUndefined();
  await enterKey(computer, 'computer');
  const { db } = mergeBackups(createTestBackup(phone), createTestBackup(phone), createTestBackup(computer));
  const shared = db as LinkedDiary;
  expect(findKeyIn(shared, createKey('phone'))).toBe('phone');
  expect(findKeyIn(shared, createKey('computer'))).toBe('computer');

  await enterKey(shared, 'new');
  expect(vault).toEqual([createKey('new')]);
  expect([findExchangeKey(shared.api)?.hint, findKeyIn(shared, createKey('phone'))]).toEqual(['new', 'phone']);

  // The computer gets the phone's key, and later another one.
  vault = [createKey('new')];
  await enterKey(shared, 'phone');
  await enterKey(shared, 'later');
  expect(vault).toEqual([createKey('later')]);
});
