import { createBackup, listPortfoliosMissingInBackup } from '../../account/cloud/backup-object';
import type { BackupObject } from '../../account/merge/backup-data';
import { updateQuoteStatus } from '../../app/frame/status';
import { redrawCurrentPage } from '../../app/pages/navigation';
import { saveDiaryLater } from '../../app/save';
import { state } from '../../app/state';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import { setLastBackup } from '../../foundation/device-settings';
import { i18n, T } from '../../foundation/i18n';
import { store } from '../../foundation/store';
import { isValidDiary } from './diary-schema';
import { notifyBackupOutcome } from './notify-outcome';
import { toast } from '../../foundation/ui/toasts';
import { getErrorMessage } from '../../foundation/helpers';
import { utf8Encode } from '../../foundation/bytes';
import { getToday } from '../../foundation/time/days';

function createBackupFileName(): string {
  // Not translated: the file name is Russian or English.
  const label = i18n.base() === 'ru' ? 'копия' : 'backup';
  return `Jovimar-${label}-${getToday()}.json`;
}

/**
 * Finds portfolios that a restore would reject, so that the user learns of them now and not when the backup is needed.
 */
function findInvalidPortfolios({ db, portfolios = [] }: BackupObject): { name: string }[] {
  return [{ name: db.settings.portfolioName, db }, ...portfolios].filter((one) => !isValidDiary(one.db));
}

/** Saves all portfolios with their history and settings as one file. */
export async function saveBackupFile(): Promise<void> {
  try {
    const backupData = createBackup();
    const omittedPortfolios = [...listPortfoliosMissingInBackup(backupData), ...findInvalidPortfolios(backupData)];
    const { ok } = await store.saveFile(
      createBackupFileName(),
      'application/json',
      utf8Encode(JSON.stringify(backupData)),
    );
    if (!ok) return;
    setLastBackup(requireOpenDiary(), Date.now());
    saveDiaryLater();
    notifyBackupOutcome(omittedPortfolios, T('Резервная копия сохранена'), (n) =>
      T('Копия сохранена не полностью. Не удалось прочитать портфели: {n}', { n }),
    );
    updateQuoteStatus();
    if (state.view === 'settings') redrawCurrentPage();
  } catch (error) {
    toast(getErrorMessage(error), 'err');
  }
}
