/** An account that waits for its deletion comes back only when its person wants it. */
import { T } from '../../foundation/i18n';
import { isoAt } from '../../foundation/time/clock';
import { fmtDate } from '../../foundation/time/date-text';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import type { SignInStep } from '../session/sign-in';

/** The person's own day: west of London the server's may begin when the account has already gone. */
export function formatDeletionDate(deleteAt = ''): string {
  return deleteAt && fmtDate(isoAt(Date.parse(deleteAt)));
}

export function askToRestoreAccount({ deleteAt }: SignInStep): Promise<boolean> {
  const text = T(
    'Этот аккаунт удалён и исчезнет навсегда {d}. Восстановить его со всеми данными, постами и профилем?',
    { d: formatDeletionDate(deleteAt) },
  );
  return askToConfirm(T('Аккаунт удаляется'), text, T('Восстановить'));
}
