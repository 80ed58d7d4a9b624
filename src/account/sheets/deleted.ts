/** An account that waits for its deletion comes back only when its person wants it. */
import { T } from '../../foundation/i18n';
import { fmtDate } from '../../foundation/time/date-text';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import type { Step } from '../session/sign-in';

export function wantsItBack({ deleteAt = '' }: Step): Promise<boolean> {
  const text = T(
    'Этот аккаунт удалён и исчезнет навсегда {d}. Восстановить его со всеми данными, постами и профилем?',
    { d: fmtDate(deleteAt.slice(0, 10)) },
  );
  return askToConfirm(T('Аккаунт удаляется'), text, T('Восстановить'));
}
