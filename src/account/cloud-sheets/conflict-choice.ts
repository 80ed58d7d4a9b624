/** The sheet for a sync conflict: the user chooses between the copy in the account and this device's data. */
import { settingRow, settingIcon } from '../../app/kit/setting-rows';
import { T } from '../../foundation/i18n';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { getLiveBackupData } from '../cloud/backup-object';
import { sync } from '../cloud/live-sync';
import { cloudErrorText } from '../cloud/error-text';
import { syncPorts } from '../cloud/sync-ports';
import { type BackupData, counts, isEmpty } from '../merge/backup-data';
import { errorDetails } from '../sync/errors';
import { parseRevisionInfo } from '../sync/sync-state';
import { download } from '../sync/transfer';
import { formatEntryCounts, cloudErrorBox, stamp, loadingLine } from './copy-texts';
import { toast } from '../../foundation/ui/toasts';
import { $$ } from '../../foundation/ui/elements';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { openSheet } from '../../foundation/ui/sheets/sheets';

/** The account's copy that the sheet shows. `canRestore` is false if the copy can't be decrypted or doesn't exist. */
interface Shown {
  rev: number;
  usable: boolean;
  copy?: BackupData;
  /** When the copy was made, as a text for the user. */
  made?: string;
}

function holdings(copy: BackupData): string {
  const entryCounts = counts(copy);
  return (
    formatEntryCounts(entryCounts) +
    (entryCounts.portfolios > 1 ? ` · ${T('портфелей: {n}', { n: entryCounts.portfolios })}` : '')
  );
}

function sides(lead: Markup, inAccount: string): Markup {
  return html`${lead}<div class="copy-rows">${settingRow({ lead: settingIcon('cloud'), title: T('В аккаунте'), note: inAccount })}${settingRow({ lead: settingIcon('phone'), title: T('На этом устройстве'), note: holdings(getLiveBackupData()) })}</div>`;
}

/**
 * Loads the account's copy and describes both sides. If the copy is missing or can't be decrypted, the user can still
 * upload this device's data.
 */
async function look(): Promise<[Markup, Shown | null]> {
  try {
    const { obj, rev, at } = await download(syncPorts);
    const lead = T(
      'На устройстве и в аккаунте есть разные изменения. Выберите версию для всех устройств. Перед заменой обе версии сохранятся здесь в зашифрованных копиях.',
    );
    const createdText = T('копия от {t}', { t: stamp(at) });
    return [
      sides(html`<p class="sub">${lead}</p>`, `${createdText} · ${holdings(obj)}`),
      { rev, usable: true, copy: obj },
    ];
  } catch (error) {
    const { code, body } = errorDetails(error);
    const { rev, at } = parseRevisionInfo(body);
    const createdText = T('копия от {t}', { t: stamp(at) });
    if (code === 'decrypt')
      return [sides(cloudErrorBox(error), createdText), { rev, usable: false, made: createdText }];
    if (code !== 'not_found') return [cloudErrorBox(error), null];
    const lead = T('Копии в аккаунте больше нет. Опубликуйте данные устройства, чтобы синхронизация продолжилась.');
    return [sides(html`<p class="sub">${lead}</p>`, T('В аккаунте пока нет копий')), { rev: 0, usable: false }];
  }
}

const held = (copy: BackupData): string => (isEmpty(copy) ? '' : holdings(copy));

/** Returns a warning if the choice would replace a diary with an empty one, otherwise an empty text. */
function lossBy(side: 'take' | 'publish', { copy, made: createdText }: Shown): string {
  const localData = getLiveBackupData();
  if (side === 'take') {
    const lostContents = copy && isEmpty(copy) && held(localData);
    return lostContents ? T('В аккаунте дневник пуст. С этого устройства исчезнет всё: {v}.', { v: lostContents }) : '';
  }
  // A copy that can't be decrypted may contain data, so it counts as not empty.
  const v = isEmpty(localData) && (copy ? held(copy) : createdText);
  return v ? T('На этом устройстве дневник пуст. Из аккаунта и со всех ваших устройств исчезнет всё: {v}.', { v }) : '';
}

const agrees = (loss: string): Promise<boolean> | boolean =>
  !loss || askToConfirm(T('Заменить пустым дневником?'), loss, T('Заменить'), true);

/** Opens the sheet in which the user resolves a sync conflict. */
export function cloudChoice(): Sheet {
  const identity = syncPorts.account.identity();
  let displayedCopy: Shown | null = null;

  const chooseAccountCopy = () =>
    void choose('take', (rev) => sync.restore(undefined, rev), T('Данные восстановлены из аккаунта'));
  const chooseDeviceData = () =>
    void choose('publish', (rev) => sync.keepLocal(rev), T('Данные устройства сохранены в аккаунт'));
  /** Loads the copy again after an error, for example a lost connection or maintenance of the server. */
  let retryTimer: ReturnType<typeof setTimeout> | undefined;
  const sheet = openSheet({
    title: T('Какие данные оставить?'),
    body: loadingLine(T('Загружаю копию из аккаунта…')),
    stack: true,
    onClose: () => clearTimeout(retryTimer),
    buttons: [
      { id: 'cloud-take', text: T('Использовать данные аккаунта'), cls: 'primary', onClick: chooseAccountCopy },
      { id: 'cloud-publish', text: T('Опубликовать данные устройства'), onClick: chooseDeviceData },
    ],
  });

  function enableButtons(now: Shown | null): void {
    for (const button of $$<HTMLButtonElement>('button', sheet.foot)) {
      button.disabled = !now || (button.id === 'cloud-take' && !now.usable);
    }
  }

  /** Closes the sheet if the session has ended, because its copy belongs to another account. */
  function closeIfSessionEnded(): boolean {
    if (!identity || syncPorts.account.identity() !== identity) sheet.close();
    return sheet.closed;
  }

  async function load(): Promise<void> {
    if (closeIfSessionEnded()) return;
    clearTimeout(retryTimer);
    enableButtons((displayedCopy = null));
    const [body, loadedCopy] = await look();
    if (closeIfSessionEnded()) return;
    setInnerHtml(sheet.body, body);
    enableButtons((displayedCopy = loadedCopy));
    if (!loadedCopy) retryTimer = setTimeout(() => void load(), syncPorts.delays().retry);
  }

  async function choose(side: 'take' | 'publish', act: (rev: number) => Promise<unknown>, done: string): Promise<void> {
    const chosen = displayedCopy;
    if (
      closeIfSessionEnded() ||
      !chosen ||
      !(await agrees(lossBy(side, chosen))) ||
      closeIfSessionEnded() ||
      displayedCopy !== chosen
    )
      return;
    enableButtons(null);
    try {
      // There is no result if another tab is still the leader.
      if (!(await act(displayedCopy.rev))) return enableButtons(displayedCopy);
      sheet.close();
      toast(done, 'ok');
    } catch (error) {
      if (sheet.closed) return;
      toast(cloudErrorText(error), 'err');
      if (['conflict', 'local_changed', 'not_found'].includes(errorDetails(error).code ?? '')) await load();
      else enableButtons(displayedCopy);
    }
  }

  void load();
  return sheet;
}
