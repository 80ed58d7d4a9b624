import { T } from '../../foundation/i18n';
import { recordOrEmpty } from '../../foundation/type-guards';
import type { ServerError } from '../server-error';

const MESSAGES = {
  conflict: () => T('Копия в аккаунте изменилась на другом устройстве'),
  cancelled: () => T('Сессия завершена — войдите снова'),
  decrypt: () => T('Неверный формат резервной копии'),
  local_changed: () => T('Данные на устройстве изменились во время загрузки. Повторите выбор.'),
  recovery_failed: () => T('Не удалось сохранить копии перед заменой. Освободите место на устройстве.'),
  not_found: () => T('Запись удалена или скрыта'),
  not_written: () => T('Не удалось сохранить портфель'),
};

/**
 * A synchronisation error that this device has found itself. For the codes "conflict" and "decrypt", `body` contains
 * the account's revision, as in the server's errors.
 */
export class SyncError extends Error {
  constructor(
    readonly code: keyof typeof MESSAGES,
    readonly body?: unknown,
  ) {
    super(MESSAGES[code]());
  }
}

/**
 * Returns the fields of an error, such as `code` and `status`. Returns an empty object if the thrown value isn't an
 * object.
 */
export function getErrorDetails(error: unknown): Partial<ServerError> {
  return recordOrEmpty(error);
}
