import { T } from '../../foundation/i18n';
import { toast } from '../../foundation/ui/toasts';

/** Long enough to read a list of names. */
const READING_MS = 8000;

/**
 * Shows that a backup was saved or restored. If portfolios were left out, the message names them and is shown as an
 * error.
 */
export function notifyOutcome(
  leftOut: readonly { name: string | undefined }[],
  whole: string,
  partly: (names: string) => string,
): void {
  if (leftOut.length === 0) toast(whole, 'ok');
  else toast(partly(leftOut.map(({ name }) => T(name ?? 'Портфель')).join(', ')), 'err', READING_MS);
}
