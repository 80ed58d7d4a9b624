import { T } from '../../foundation/i18n';
import { toast } from '../../foundation/ui/toasts';

/** How long a message is shown if it names portfolios that were left out. Other messages disappear sooner. */
const READING_MS = 8000;

/**
 * Shows that a backup was saved or restored. If portfolios were left out, the message names them and is shown as an
 * error.
 */
export function notifyBackupOutcome(
  omittedPortfolios: readonly { name: string | undefined }[],
  successText: string,
  getPartialText: (names: string) => string,
): void {
  if (omittedPortfolios.length === 0) toast(successText, 'ok');
  else toast(getPartialText(omittedPortfolios.map(({ name }) => T(name ?? 'Портфель')).join(', ')), 'err', READING_MS);
}
