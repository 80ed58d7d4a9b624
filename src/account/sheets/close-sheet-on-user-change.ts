import { on } from '../../foundation/bus';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { getSignedInUser } from '../client/account-record';

/**
 * Closes a sheet when another user signs in, so that they can't read or send the unfinished text. Its draft stays
 * stored for the author.
 */
export function closeSheetOnUserChange(sheet: Sheet): void {
  const writer = getSignedInUser()?.id;
  const unlisten = on('server:account', () => {
    const now = getSignedInUser()?.id;
    if (writer && now && now !== writer) sheet.close();
    if (sheet.closed) unlisten();
  });
}
