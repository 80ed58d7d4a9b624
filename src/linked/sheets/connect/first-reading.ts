/** What follows once an account has answered: its portfolio, and the first reading. */
import { pf } from '../../../app/pf';
import { runWhenLeader } from '../../../diary/portfolios/switch';
import type { ApiLink } from '../../../diary/types';
import { errorMessage } from '../../../foundation/helpers';
import { T } from '../../../foundation/i18n';
import { store } from '../../../foundation/store';
import { api } from '../../api';
import type { Synced } from '../../sync/sync';
import { errorCode } from '../../link/errors';
import { awaiting } from '../card/reading';
import { showAlert } from '../../../foundation/ui/sheets/dialogs';
import { toast } from '../../../foundation/ui/toasts';

export interface NewLinked {
  name: string;
  after?: ((id: string) => void) | undefined;
}

/** False when it couldn't be made; the registry has said so. */
export async function makePortfolio({ name, after }: NewLinked, of: ApiLink, done: string): Promise<boolean> {
  await new Promise<void>((leads) => runWhenLeader(leads));
  const id = pf.create(name, { api: { ...of, created: Date.now() } });
  if (id === null) return false;
  after?.(id);
  // The first reading doesn't wait for the disk: the portfolio's own sync would begin before it.
  void store.written().then((written) => written && toast(done, 'ok'));
  return true;
}

/** Null after a failure: the portfolio stays, and its card says why. */
export function firstReading(): Promise<Synced | null> {
  return awaiting(api.syncAfresh()).catch((error: unknown) => {
    if (errorCode(error) !== 'stopped') void showAlert(T('Не удалось загрузить данные'), errorMessage(error));
    return null;
  });
}
