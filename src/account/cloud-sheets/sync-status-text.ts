import { T } from '../../foundation/i18n';
import { formatRelativeTime } from '../../foundation/time/date-text';
import { diarySynchroniser } from '../cloud/live-sync';
import type { AccountState } from '../session/recent-sign-ins';
import { formatDateAndTime } from './copy-texts';

export type AccountStateOrNone = AccountState | null | undefined;

/**
 * Returns a text that says when the diary was last synchronised, and whether it has changed since. The text is empty if
 * no synchronisation is known.
 */
export function describeLastSync(accountState?: AccountStateOrNone): string {
  const { savedAt, dirty } = diarySynchroniser.getStatus();
  const t = savedAt ? formatRelativeTime(savedAt) : accountState?.backup && formatDateAndTime(accountState.backup.at);
  const more = savedAt && dirty ? ` · ${T('есть новые изменения')}` : '';
  return t ? T('Синхронизировано {t}', { t }) + more : '';
}

export function describeSyncStatus(accountState?: AccountStateOrNone): [text: string, tone?: 'muted' | 'neg'] {
  const { busy, conflict, newer, error, skipped, rev } = diarySynchroniser.getStatus();
  if (busy) return [T('Сохраняю…'), 'muted'];
  if (conflict) return [T('Не сохраняется: выберите, какие данные оставить'), 'neg'];
  if (newer) return [T('Обновление из аккаунта ожидает закрытия окна'), 'muted'];
  if (error) return [T('Не сохранилось: {e}', { e: error }), 'neg'];
  if (skipped && !rev) return [T('Дневник пуст — сохранять нечего'), 'muted'];
  const age = describeLastSync(accountState);
  return age ? [age] : [T('Синхронизация включена'), 'muted'];
}
