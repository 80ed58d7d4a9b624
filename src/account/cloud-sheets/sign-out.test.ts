// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest';
import { store } from '../../foundation/store';
import { MINUTE } from '../../foundation/time/durations';
import { diarySynchroniser } from '../cloud/live-sync';
import { confirmAndSignOut } from './sign-out';

const BOTH = 'Данные на этом устройстве останутся, копия в аккаунте тоже. Войти снова можно по почте и паролю.';
const HERE = 'Без аккаунта данные хранятся только на этом устройстве.';
const savedAt = Date.now() - 600_000;
const conflict = { rev: 2, at: null, size: 0 };

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test.each([
  ['everything is saved', false, { savedAt }, BOTH],
  ['everything is saved, but the connection is lost', false, { savedAt, error: 'нет связи' }, BOTH],
  ['the diary was emptied', true, { savedAt, skipped: 'empty' }, BOTH],
  [
    'new operations aren’t saved yet',
    true,
    { savedAt, dirty: true, error: 'нет связи' },
    `${BOTH} Синхронизировано 10 мин назад · есть новые изменения`,
  ],
  ['a conflict isn’t resolved', true, { savedAt, conflict }, `${BOTH} Не сохраняется: выберите, какие данные оставить`],
  ['nothing was ever saved', true, { error: 'нет места' }, `${HERE} Не сохранилось: нет места`],
])('the sign-out sheet says what the account’s copy contains: %s', async (_, isAhead, status, text) => {
  document.body.innerHTML = '';
  vi.spyOn(diarySynchroniser, 'hasUnsentChanges').mockReturnValue(isAhead);
  vi.spyOn(diarySynchroniser, 'flush').mockResolvedValue(undefined);
  vi.spyOn(diarySynchroniser, 'getStatus').mockReturnValue({
    ...diarySynchroniser.getStatus(),
    ...status,
  } as ReturnType<typeof diarySynchroniser.getStatus>);
  void confirmAndSignOut(false, () => {});
  await vi.waitFor(() => expect(document.querySelector('.confirm-sheet .sub')?.textContent).toBe(text));
});

test('a sign-out without a response from the server reports within a minute that the changes weren’t saved', async () => {
  vi.useFakeTimers();
  document.body.innerHTML = '<div id="toast-root"></div>';
  vi.spyOn(store, 'bigNames').mockResolvedValue([]);
  vi.spyOn(diarySynchroniser, 'hasUnsentChanges').mockReturnValue(true);
  vi.spyOn(diarySynchroniser, 'flush').mockReturnValue(new Promise(() => {}));
  vi.spyOn(diarySynchroniser, 'getStatus').mockReturnValue({
    ...diarySynchroniser.getStatus(),
    savedAt,
    dirty: true,
    busy: true,
  });
  let told = '';
  void confirmAndSignOut(false, () => (told = document.querySelector('.toast')?.textContent ?? ''));
  await vi.advanceTimersByTimeAsync(3000);
  document.querySelector<HTMLElement>('.confirm-sheet .btn.primary')?.click();
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(told).toBe('Вы вышли из аккаунта · Не сохранилось: Нет связи с сервером приложения');
});
