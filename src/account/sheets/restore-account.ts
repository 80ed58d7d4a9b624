/** Asks whether to restore an account that is about to be deleted. */
import { T } from '../../foundation/i18n';
import { getDayOfMoment } from '../../foundation/time/clock';
import { formatDate } from '../../foundation/time/date-text';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import type { SignInStep } from '../session/sign-in';

/** Formats the day of the final deletion in the user's time zone. */
export function formatDeletionDate(deleteAt = ''): string {
  return deleteAt && formatDate(getDayOfMoment(Date.parse(deleteAt)));
}

export function askToRestoreAccount({ deleteAt }: SignInStep): Promise<boolean> {
  const text = T(
    'Этот аккаунт удалён и исчезнет навсегда {d}. Восстановить его со всеми данными, постами и профилем?',
    { d: formatDeletionDate(deleteAt) },
  );
  return askToConfirm(T('Аккаунт удаляется'), text, T('Восстановить'));
}
