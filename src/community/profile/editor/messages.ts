/** Texts for the result of saving a profile, and the confirmation before users save a name for the first time. */
import { getRequestErrorCode } from '../../../account/server-error';
import { server } from '../../../account/server';
import { T } from '../../../foundation/i18n';
import type { ProfileRecord } from '../../rules/records';
import type { ProfileChanges } from './profile-edits';
import { askToConfirm } from '../../../foundation/ui/sheets/dialogs';

/**
 * Returns the message to show for an error. Errors without a code, such as that of a photo that can't be opened,
 * already contain a text for the user.
 */
export function getProfileErrorText(error: unknown): string {
  return (!getRequestErrorCode(error) && error instanceof Error && error.message) || server.errorText(error);
}

export function getProfileSavedText(
  before: ProfileRecord,
  sent: ProfileChanges,
  { nick: savedName = '' }: ProfileRecord,
): string {
  if (!before.nick) return T('Профиль создан: {n}', { n: savedName });
  return sent.nick ? T('Имя изменено: {n}', { n: savedName }) : T('Профиль сохранён');
}

export function confirmFirstName(name: string): Promise<boolean> {
  const text = T('Его увидят все в «Ruzer». Сменить имя можно будет только через полгода и по коду из письма.');
  return askToConfirm(T('Имя «{n}»', { n: name }), text, T('Сохранить'));
}
