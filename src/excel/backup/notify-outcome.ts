import { T } from '../../foundation/i18n';
import { toast } from '../../foundation/ui/toasts';

/** Long enough to read a list of names. */
const READING_MS = 8000;

/** Plain success only when no portfolio was left out; otherwise `partly`, which is given their names. */
export function notifyOutcome(
  leftOut: readonly { name: string | undefined }[],
  whole: string,
  partly: (names: string) => string,
): void {
  if (leftOut.length === 0) toast(whole, 'ok');
  else toast(partly(leftOut.map(({ name }) => T(name ?? 'Портфель')).join(', ')), 'err', READING_MS);
}
