import { server } from '../../account/server';
import { T } from '../../foundation/i18n';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { viewSheet } from './card/profile-card';
import { editSheet } from './editor/profile-editor';

/** The delay before the profile opens, in milliseconds, so that the editor's sheet has closed by then. */
const CARD_DELAY = 300;

/** Opens the user's profile. Guests are asked to sign in first, and users without a name to choose one. */
export function mine(): Sheet | undefined {
  const { id, nick } = server.user() ?? {};
  if (id && nick) return viewSheet(id, { mine: true });
  const reason = T('Выберите имя — так вас увидят в «Ruzer»');
  return editSheet({ reason, done: () => setTimeout(mine, CARD_DELAY) });
}

/**
 * Returns whether the user has a name. If not, the profile editor opens, and `onNameSaved` is called after the name was
 * saved.
 */
export function ensureName(reason?: string | null, onNameSaved?: () => void): boolean {
  if (server.user()?.nick) return true;
  editSheet({
    reason: reason || T('Чтобы писать в «Ruzer», выберите имя — его увидят все'),
    done: () => onNameSaved?.(),
  });
  return false;
}
