/** Creates a linked portfolio and starts its first sync. */
import { pf } from '../../../app/pf';
import { runWhenTabBecomesLeader } from '../../../diary/portfolios/switch-portfolio';
import type { AccountConnection } from '../../../diary/types';
import { getErrorMessage } from '../../../foundation/helpers';
import { T } from '../../../foundation/i18n';
import { store } from '../../../foundation/store';
import { api } from '../../api';
import type { SyncResult } from '../../sync/sync';
import { getExchangeErrorCode } from '../../connection/errors';
import { trackUserStartedSync } from '../card/user-sync';
import { showMessageDialog } from '../../../foundation/ui/sheets/dialogs';
import { toast } from '../../../foundation/ui/toasts';

export interface NewLinkedPortfolio {
  name: string;
  after?: ((id: string) => void) | undefined;
}

/**
 * Creates a portfolio for a linked account without loading the account's history yet. Returns false if the portfolio
 * couldn't be created; the user has then seen the reason.
 */
export async function createUnsyncedLinkedPortfolio(
  { name, after }: NewLinkedPortfolio,
  connection: AccountConnection,
  successText: string,
): Promise<boolean> {
  await new Promise<void>((resolve) => runWhenTabBecomesLeader(resolve));
  const id = pf.create(name, { api: { ...connection, created: Date.now() } });
  if (id === null) return false;
  after?.(id);
  // The function returns before the portfolio is saved. Otherwise the portfolio's automatic sync would start before the
  // caller's first sync.
  void store.written().then((written) => written && toast(successText, 'ok'));
  return true;
}

/**
 * Runs the first sync of a new linked portfolio. Returns null if it fails or the user stops it. The portfolio remains,
 * and its card shows what happened.
 */
export function syncNewLinkedPortfolio(): Promise<SyncResult | null> {
  return trackUserStartedSync(api.syncAfresh()).catch((error: unknown) => {
    if (getExchangeErrorCode(error) !== 'stopped')
      void showMessageDialog(T('Не удалось загрузить данные'), getErrorMessage(error));
    return null;
  });
}
