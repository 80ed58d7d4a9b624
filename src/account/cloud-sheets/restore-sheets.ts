/**
 * Two lists of copies for restoring data: the recovery copies, which this device saved before its diary or the
 * account's copy was replaced, and the revisions in the account.
 */
import { renderClickableSettingRow, renderSettingIcon } from '../../app/kit/setting-rows';
import { utf8Encode } from '../../foundation/bytes';
import { getErrorMessage } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { store } from '../../foundation/store';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { renderEmptyState } from '../../foundation/ui/empty-state';
import { type BackupMeta, fetchBackupRevisions } from '../client/backup-requests';
import { diarySynchroniser } from '../cloud/live-sync';
import { getSyncErrorText } from '../cloud/sync-error-text';
import { syncPorts } from '../cloud/sync-ports';
import { type RecoveryCopyInfo, listRecoveryCopies, readRecoveryCopyFromDevice } from '../sync/recovery';
import { formatDiaryCounts, renderSyncError, formatSize, formatDateAndTime, renderLoadingText } from './copy-texts';
import { setLoadingOverlay } from '../../foundation/ui/loading-overlay';
import { toast } from '../../foundation/ui/toasts';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

/**
 * Opens a sheet and fills it with its rows when they have loaded. `onSelect` gets the `data-copy` attribute of the
 * clicked row.
 */
function openListSheet(
  title: string,
  body: Promise<Markup>,
  onSelect: (copy: string, sheet: Sheet) => Promise<void>,
): Sheet {
  const sheet = openSheet({ title, body: renderLoadingText(T('Загружаю список копий…')) });
  void body.catch(renderSyncError).then((markup) => sheet.closed || setInnerHtml(sheet.body, markup));
  sheet.body.addEventListener('click', (event) => {
    const copy = findClosestTarget(event, '[data-copy]')?.dataset['copy'];
    if (copy !== undefined) void onSelect(copy, sheet);
  });
  return sheet;
}

function recoveryCopyRow({ id, at, source, counts }: RecoveryCopyInfo): Markup {
  const title = source === 'local' ? T('Данные устройства') : T('Данные аккаунта');
  const note = `${formatDateAndTime(at)} · ${formatDiaryCounts(counts)}`;
  return renderClickableSettingRow({ lead: renderSettingIcon('download'), title, note }, html`data-copy="${id}"`);
}

async function saveRecoveryCopyToFile(id: string): Promise<void> {
  const copy = await readRecoveryCopyFromDevice(syncPorts, id).catch((error: unknown) =>
    toast(getSyncErrorText(error), 'err'),
  );
  if (!copy) return;
  try {
    const name = `Jovimar-recovery-${Date.now()}.json`;
    const { ok } = await store.saveFile(name, 'application/json', utf8Encode(JSON.stringify(copy)));
    if (ok) toast(T('Резервная копия сохранена'), 'ok');
  } catch (error) {
    toast(getErrorMessage(error), 'err');
  }
}

/**
 * Opens the list of recovery copies, which were saved on this device before its diary or the account's copy was
 * replaced. A click saves a copy to a file.
 */
export function openRecoveryCopiesSheet(): Sheet {
  const lead = T(
    'Здесь сохранены версии перед заменой данных. Сохраните нужную в файл и восстановите через «Экспорт и импорт».',
  );
  const body = (list: RecoveryCopyInfo[]): Markup =>
    list.length === 0
      ? renderEmptyState('download', { text: T('Данные на этом устройстве ещё не заменялись') })
      : html`<p class="sub">${lead}</p><div class="copy-rows">${list.map(recoveryCopyRow)}</div>`;
  return openListSheet(T('Копии перед заменой'), listRecoveryCopies(syncPorts).then(body), saveRecoveryCopyToFile);
}

/**
 * Returns the row for one revision of the diary in the account. The first row has no revision number, so a click
 * restores the revision that is the latest at that moment.
 */
function revisionRow({ rev, at, size }: BackupMeta, index: number): Markup {
  const title = index === 0 ? T('Последняя копия') : T('Предыдущая копия');
  const row = {
    lead: renderSettingIcon('cloud', index === 0),
    title,
    note: `${formatDateAndTime(at)} · ${formatSize(size)}`,
  };
  return renderClickableSettingRow(row, html`data-copy="${index > 0 && rev}"`);
}

function revisionList(list: BackupMeta[]): Markup {
  if (list.length === 0) return renderEmptyState('cloud', { text: T('В аккаунте пока нет копий') });
  return html`<p class="sub">${T('Данные на этом устройстве будут заменены выбранной копией.')}</p><div class="copy-rows">${list.map(revisionRow)}</div>`;
}

async function restoreRevision(rev: string, sheet: Sheet): Promise<void> {
  const warning = T('Все данные на этом устройстве будут заменены копией из аккаунта.');
  if (!(await askToConfirm(T('Восстановить данные?'), warning, T('Восстановить')))) return;
  setLoadingOverlay(true);
  try {
    if (!(await diarySynchroniser.restore(rev ? Number(rev) : undefined))) return;
    sheet.close();
    toast(T('Данные восстановлены из аккаунта'), 'ok');
  } catch (error) {
    toast(getSyncErrorText(error), 'err');
  } finally {
    setLoadingOverlay(false);
  }
}

/**
 * Opens the list of the diary's revisions in the account. If the user clicks one and confirms, it replaces this
 * device's diary.
 */
export function openBackupRevisionsSheet(): Sheet {
  return openListSheet(T('Восстановить из аккаунта'), fetchBackupRevisions().then(revisionList), restoreRevision);
}
