import { QZ } from '../../foundation/qz';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { user } from '../client/account-record';

/** Whoever signs in here next neither reads nor sends what is being written in a sheet: it closes, and waits for its writer. */
export function closeOnUserChange(sheet: Sheet): void {
  const writer = user()?.id;
  const unlisten = QZ.on('server:account', () => {
    const now = user()?.id;
    if (writer && now && now !== writer) sheet.close();
    if (sheet.closed) unlisten();
  });
}
