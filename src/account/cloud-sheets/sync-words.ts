/** How the account's copy stands, in a line. */
import { T } from '../../foundation/i18n';
import { relTime } from '../../foundation/time/date-text';
import { sync } from '../cloud/channel';
import type { AccountState } from '../session/recent';
import { stamp } from './words';

export type Me = AccountState | null | undefined;

/** How old it is, and whether this device has more; empty while nobody knows of one. */
export function ageWords(me?: Me): string {
  const { savedAt, dirty } = sync.status();
  const t = savedAt ? relTime(savedAt) : me?.backup && stamp(me.backup.at);
  const more = savedAt && dirty ? ` · ${T('есть новые изменения')}` : '';
  return t ? T('Синхронизировано {t}', { t }) + more : '';
}

export function syncWords(me?: Me): [text: string, tone?: 'muted' | 'neg'] {
  const { busy, conflict, newer, error, skipped, rev } = sync.status();
  if (busy) return [T('Сохраняю…'), 'muted'];
  if (conflict) return [T('Не сохраняется: выберите, какие данные оставить'), 'neg'];
  if (newer) return [T('Обновление из аккаунта ожидает закрытия окна'), 'muted'];
  if (error) return [T('Не сохранилось: {e}', { e: error }), 'neg'];
  if (skipped && !rev) return [T('Дневник пуст — сохранять нечего'), 'muted'];
  const age = ageWords(me);
  return age ? [age] : [T('Синхронизация включена'), 'muted'];
}
