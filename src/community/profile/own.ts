/** The ways to one's own profile. */
import { server } from '../../account/server';
import { T } from '../../foundation/i18n';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { viewSheet } from './card/card';
import { editSheet } from './editor/editor';

/** The editor has slid away by then. */
const CARD_AFTER_MS = 300;

/** The card; before it the sign-in and the choice of a name, as far as they are missing. */
export function mine(): Sheet | undefined {
  const { id, nick } = server.user() ?? {};
  if (id && nick) return viewSheet(id, { mine: true });
  const reason = T('Выберите имя — так вас увидят в «Ruzer»');
  return editSheet({ reason, done: () => setTimeout(mine, CARD_AFTER_MS) });
}

/** Whether the person has a name to write under. If not, the editor opens, and `then` runs once it has saved one. */
export function ensureName(reason?: string | null, then?: () => void): boolean {
  if (server.user()?.nick) return true;
  editSheet({ reason: reason || T('Чтобы писать в «Ruzer», выберите имя — его увидят все'), done: () => then?.() });
  return false;
}
