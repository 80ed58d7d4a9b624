// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { sync } from '../cloud/channel';
import { leave } from './leaving';

const BOTH = 'Данные на этом устройстве останутся, копия в аккаунте тоже. Войти снова можно по почте и паролю.';
const HERE = 'Без аккаунта данные хранятся только на этом устройстве.';
const savedAt = Date.now() - 600_000;
const conflict = { rev: 2, at: null, size: 0 };

test.each([
  ['all is there', false, { savedAt }, BOTH],
  ['all is there, though the line is gone', false, { savedAt, error: 'нет связи' }, BOTH],
  ['the diary was emptied', true, { savedAt, skipped: 'empty' }, BOTH],
  [
    'entries wait',
    true,
    { savedAt, dirty: true, error: 'нет связи' },
    `${BOTH} Синхронизировано 10 мин назад · есть новые изменения`,
  ],
  ['a choice waits', true, { savedAt, conflict }, `${BOTH} Не сохраняется: выберите, какие данные оставить`],
  ['nothing was ever taken', true, { error: 'нет места' }, `${HERE} Не сохранилось: нет места`],
])('whoever signs out reads what the account has: %s', async (_, isAhead, status, text) => {
  document.body.innerHTML = '';
  vi.spyOn(sync, 'isAhead').mockReturnValue(isAhead);
  vi.spyOn(sync, 'flush').mockResolvedValue(undefined);
  vi.spyOn(sync, 'status').mockReturnValue({ ...sync.status(), ...status } as ReturnType<typeof sync.status>);
  void leave(false, () => {});
  await vi.waitFor(() => expect(document.querySelector('.confirm-sheet .sub')?.textContent).toBe(text));
  vi.restoreAllMocks();
});
