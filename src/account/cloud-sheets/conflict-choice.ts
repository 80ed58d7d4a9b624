/** The sheet for a sync conflict: the user chooses between the copy in the account and this device's data. */
import { renderSettingRow, renderSettingIcon } from '../../app/kit/setting-rows';
import { T } from '../../foundation/i18n';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { getBackupDataWithoutCopying } from '../cloud/backup-object';
import { diarySynchroniser } from '../cloud/live-sync';
import { getSyncErrorText } from '../cloud/sync-error-text';
import { syncPorts } from '../cloud/sync-ports';
import { type BackupData, countBackupContents, isBackupEmpty } from '../merge/backup-data';
import { getErrorDetails } from '../sync/sync-error';
import { parseRevisionInfoWithDefaults } from '../sync/sync-state';
import { downloadAccountCopy } from '../sync/transfer';
import { formatDiaryCounts, renderSyncError, formatDateAndTime, renderLoadingText } from './copy-texts';
import { toast } from '../../foundation/ui/toasts';
import { $$ } from '../../foundation/ui/elements';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { openSheet } from '../../foundation/ui/sheets/sheets';

/**
 * The account's copy of the diary, as offered in the sheet for a sync conflict. `canRestore` is false if the copy can't
 * be decrypted or doesn't exist.
 */
interface DisplayedCopy {
  rev: number;
  canRestore: boolean;
  copy?: BackupData;
  /** A text for the user that says when the copy was made. Only set if the copy can't be decrypted. */
  createdText?: string;
}

function describeContents(copy: BackupData): string {
  const entryCounts = countBackupContents(copy);
  return (
    formatDiaryCounts(entryCounts) +
    (entryCounts.portfolios > 1 ? ` · ${T('портфелей: {n}', { n: entryCounts.portfolios })}` : '')
  );
}

function comparisonMarkup(lead: Markup, inAccount: string): Markup {
  return html`${lead}<div class="copy-rows">${renderSettingRow({ lead: renderSettingIcon('cloud'), title: T('В аккаунте'), note: inAccount })}${renderSettingRow({ lead: renderSettingIcon('phone'), title: T('На этом устройстве'), note: describeContents(getBackupDataWithoutCopying()) })}</div>`;
}

/**
 * Loads the account's copy of the diary, and describes it beside this device's data. If the copy is missing or can't be
 * decrypted, the user can still upload this device's data. After any other error the second value is null, and the
 * caller tries again.
 */
async function loadAccountCopy(): Promise<[Markup, DisplayedCopy | null]> {
  try {
    const { obj, rev, at } = await downloadAccountCopy(syncPorts);
    const lead = T(
      'На устройстве и в аккаунте есть разные изменения. Выберите версию для всех устройств. Перед заменой обе версии сохранятся здесь в зашифрованных копиях.',
    );
    const createdText = T('копия от {t}', { t: formatDateAndTime(at) });
    return [
      comparisonMarkup(html`<p class="sub">${lead}</p>`, `${createdText} · ${describeContents(obj)}`),
      { rev, canRestore: true, copy: obj },
    ];
  } catch (error) {
    const { code, body } = getErrorDetails(error);
    const { rev, at } = parseRevisionInfoWithDefaults(body);
    const createdText = T('копия от {t}', { t: formatDateAndTime(at) });
    if (code === 'decrypt')
      return [comparisonMarkup(renderSyncError(error), createdText), { rev, canRestore: false, createdText }];
    if (code !== 'not_found') return [renderSyncError(error), null];
    const lead = T('Копии в аккаунте больше нет. Опубликуйте данные устройства, чтобы синхронизация продолжилась.');
    return [
      comparisonMarkup(html`<p class="sub">${lead}</p>`, T('В аккаунте пока нет копий')),
      { rev: 0, canRestore: false },
    ];
  }
}

const describeUnlessEmpty = (copy: BackupData): string => (isBackupEmpty(copy) ? '' : describeContents(copy));

/** Returns a warning if the choice would replace a diary with an empty one, otherwise an empty text. */
function describeDataLoss(side: 'take' | 'publish', { copy, createdText }: DisplayedCopy): string {
  const localData = getBackupDataWithoutCopying();
  if (side === 'take') {
    const lostContents = copy && isBackupEmpty(copy) && describeUnlessEmpty(localData);
    return lostContents ? T('В аккаунте дневник пуст. С этого устройства исчезнет всё: {v}.', { v: lostContents }) : '';
  }
  // A copy that can't be decrypted may contain data, so it counts as not empty.
  const v = isBackupEmpty(localData) && (copy ? describeUnlessEmpty(copy) : createdText);
  return v ? T('На этом устройстве дневник пуст. Из аккаунта и со всех ваших устройств исчезнет всё: {v}.', { v }) : '';
}

const confirmDataLoss = (loss: string): Promise<boolean> | boolean =>
  !loss || askToConfirm(T('Заменить пустым дневником?'), loss, T('Заменить'), true);

/** Opens the sheet in which the user resolves a sync conflict. */
export function openSyncConflictSheet(): Sheet {
  const identity = syncPorts.account.getSessionId();
  let displayedCopy: DisplayedCopy | null = null;

  const chooseAccountCopy = () =>
    void choose('take', (rev) => diarySynchroniser.restore(undefined, rev), T('Данные восстановлены из аккаунта'));
  const chooseDeviceData = () =>
    void choose('publish', (rev) => diarySynchroniser.keepLocal(rev), T('Данные устройства сохранены в аккаунт'));
  /** Loads the account's copy again after an error, for example a lost connection or maintenance of the server. */
  let retryTimer: ReturnType<typeof setTimeout> | undefined;
  const sheet = openSheet({
    title: T('Какие данные оставить?'),
    body: renderLoadingText(T('Загружаю копию из аккаунта…')),
    stack: true,
    onClose: () => clearTimeout(retryTimer),
    buttons: [
      { id: 'cloud-take', text: T('Использовать данные аккаунта'), cls: 'primary', onClick: chooseAccountCopy },
      { id: 'cloud-publish', text: T('Опубликовать данные устройства'), onClick: chooseDeviceData },
    ],
  });

  function enableButtons(now: DisplayedCopy | null): void {
    for (const button of $$<HTMLButtonElement>('button', sheet.foot)) {
      button.disabled = !now || (button.id === 'cloud-take' && !now.canRestore);
    }
  }

  /**
   * Closes the sheet if the user has signed out or has signed in again, because the copy in the sheet may belong to
   * another account. Returns whether the sheet is closed.
   */
  function closeIfSessionEnded(): boolean {
    if (!identity || syncPorts.account.getSessionId() !== identity) sheet.close();
    return sheet.closed;
  }

  async function load(): Promise<void> {
    if (closeIfSessionEnded()) return;
    clearTimeout(retryTimer);
    enableButtons((displayedCopy = null));
    const [body, loadedCopy] = await loadAccountCopy();
    if (closeIfSessionEnded()) return;
    setInnerHtml(sheet.body, body);
    enableButtons((displayedCopy = loadedCopy));
    if (!loadedCopy) retryTimer = setTimeout(() => void load(), syncPorts.getDelays().retry);
  }

  async function choose(side: 'take' | 'publish', act: (rev: number) => Promise<unknown>, done: string): Promise<void> {
    const chosen = displayedCopy;
    if (
      closeIfSessionEnded() ||
      !chosen ||
      !(await confirmDataLoss(describeDataLoss(side, chosen))) ||
      closeIfSessionEnded() ||
      displayedCopy !== chosen
    )
      return;
    enableButtons(null);
    try {
      // The action has no result if it couldn't run, for example because another tab is still the leader. The user can
      // then try again.
      if (!(await act(displayedCopy.rev))) return enableButtons(displayedCopy);
      sheet.close();
      toast(done, 'ok');
    } catch (error) {
      if (sheet.closed) return;
      toast(getSyncErrorText(error), 'err');
      if (['conflict', 'local_changed', 'not_found'].includes(getErrorDetails(error).code ?? '')) await load();
      else enableButtons(displayedCopy);
    }
  }

  void load();
  return sheet;
}
