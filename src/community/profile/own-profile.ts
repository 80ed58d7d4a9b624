/** Opens the user's own community profile, and asks users without a name to choose one. */
import { server } from '../../account/server';
import { T } from '../../foundation/i18n';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { openUserProfile } from './card/profile-card';
import { openProfileEditor } from './editor/profile-editor';

/** The delay before the profile opens, in milliseconds, so that the editor's sheet has closed by then. */
const CARD_DELAY = 300;

/** Opens the user's profile. Users without a name choose one first. For guests, opens the sign-in sheet instead. */
export function openOwnProfile(): Sheet | undefined {
  const { id, nick } = server.user() ?? {};
  if (id && nick) return openUserProfile(id, { mine: true });
  const reason = T('Выберите имя — так вас увидят в «Ruzer»');
  return openProfileEditor({ reason, done: () => setTimeout(openOwnProfile, CARD_DELAY) });
}

/**
 * Returns whether the user has a name. If not, opens the profile editor, or the sign-in sheet for a guest.
 * `onNameSaved` is called after the user has saved a name in the editor.
 */
export function hasUserNameOrAskForIt(reason?: string | null, onNameSaved?: () => void): boolean {
  if (server.user()?.nick) return true;
  openProfileEditor({
    reason: reason || T('Чтобы писать в «Ruzer», выберите имя — его увидят все'),
    done: () => onNameSaved?.(),
  });
  return false;
}
