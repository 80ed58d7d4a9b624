/** The dialog that saves and restores backups, and opens the export to Excel. */
import { cloud } from '../../account/cloud';
import { describeLastSync } from '../../account/cloud-sheets/sync-status-text';
import { server } from '../../account/server';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import type { Diary } from '../../diary/types';
import { getDeviceSettings } from '../../foundation/device-settings';
import { getPluralForm, T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { getDeletionWarning, canBrowserDeleteOnlyDiaryCopy } from '../../settings/notices/browser-deletion';
import { restoreBackup } from '../backup/restore';
import { saveBackupFile } from '../backup/save';
import { openExportSheet } from './export-sheet';
import { $, vibrate } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { formatDate } from '../../foundation/time/date-text';
import { formatTime, getDayOfMoment } from '../../foundation/time/clock';
import { formatNumber } from '../../foundation/text/numbers';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

/** How long to wait after closing this dialog before the next one opens. */
const SHEET_CLOSING_MS = 120;

function renderCounts({ days, ops, assets }: Diary): Markup {
  const counts = [
    [days.length, 'дней'],
    [ops.filter(({ type }) => type !== 'note').length, 'операций'],
    [assets.filter(({ archived }) => !archived).length, 'активов'],
  ] as const;
  const cells = counts.map(
    ([count, noun]) => html`<p><b class="num">${formatNumber(count, 0)}</b>${getPluralForm(count, noun)}</p>`,
  );
  return html`<div class="data-figures">${cells}</div>`;
}

function renderBackupHistory(doc: Diary): Markup {
  const { importInfo: imported } = doc;
  const { lastBackup } = getDeviceSettings(doc);
  const when = lastBackup
    ? `${formatDate(getDayOfMoment(lastBackup))} ${formatTime(lastBackup, false)}`
    : T('не создавалась');
  const [before, after] = T('Резервная копия: {t}').split('{t}');
  const reports =
    imported &&
    T('Импорт: {n} файл(ов), {a} — {b} ({d} дн.)', {
      n: imported.files?.length ?? 0,
      a: formatDate(imported.from, 'num'),
      b: formatDate(imported.to, 'num'),
      d: imported.days,
    });
  return html`${before}<b>${when}</b>${after}${reports && ` · ${reports}`}`;
}

/**
 * Returns a warning if the diary may be stored only on this device, otherwise null. This is the case if the user isn't
 * signed in, if the user has to choose between two versions of the diary, or if saving to the account has failed and
 * never succeeded before.
 */
function renderStorageWarning(): Markup | null {
  if (!server.signedIn()) {
    const here = T('Без аккаунта данные хранятся только на этом устройстве.');
    return canBrowserDeleteOnlyDiaryCopy() ? html`<b>${getDeletionWarning()}</b><br>${here} ` : html`<b>${here}</b> `;
  }
  const { conflict, error, savedAt } = cloud.status();
  if (conflict) return html`<b>${T('Не сохраняется: выберите, какие данные оставить')}</b><br>`;
  return error && !savedAt ? html`<b>${T('Не сохранилось: {e}', { e: error })}</b><br>` : null;
}

function renderStorageNote(warning: Markup | null): Markup {
  if (!warning) {
    const safe = T(
      'Вы вошли в аккаунт: копия данных хранится и на сервере и вернётся при входе на новом устройстве. Файл копии — запасной путь.',
    );
    // While the latest changes can't be uploaded, the account's copy is only as new as the last synchronisation.
    const { error, dirty } = cloud.status();
    const age = error && dirty && html` <b>${describeLastSync()}</b>`;
    return html`<p class="warnbox data-note safe">${icon('cloud')}<span>${safe}${age}</span></p>`;
  }
  const advice = T(
    'При смене устройства или переустановке приложения восстановить их можно только из файла резервной копии. Сохраните его в надёжное место: облако, почту, компьютер.',
  );
  return html`<p class="warnbox data-note">${icon('shield')}<span>${warning}${advice}</span></p>`;
}

function renderAction(name: string, sign: string, title: string, text: string, primary = false): Markup {
  return html`<button type="button" class="row data-way ${primary && 'primary'}" data-way="${name}"><i>${icon(sign)}</i>
    <span><span class="row-t">${title}</span><span class="row-s">${text}</span></span>${icon('chevR')}</button>`;
}

function renderSection(title: string, ...actions: Markup[]): Markup {
  return html`<section class="data-ways"><h3>${title}</h3><div class="rows">${actions}</div></section>`;
}

export function openDataSheet(): void {
  const doc = requireOpenDiary();
  const warning = renderStorageWarning();
  const exportSection = renderSection(
    T('Экспорт'),
    renderAction(
      'backup',
      'cloud',
      T('Резервная копия'),
      T('Файл .json со всеми портфелями, историей и настройками'),
      warning !== null,
    ),
    renderAction(
      'excel',
      'download',
      T('Экспорт в Excel'),
      T('Книга в формате ваших таблиц: активы, динамика, операции'),
    ),
  );
  const importSection = renderSection(
    T('Импорт'),
    renderAction('restore', 'upload', T('Восстановить из копии'), T('Вернуть все данные из файла .json')),
  );
  const sheet = openSheet({
    title: T('Экспорт и импорт'),
    body: html`<div class="form">${renderCounts(doc)}<p class="data-history">${renderBackupHistory(doc)}</p>${renderStorageNote(warning)}${exportSection}${importSection}</div>`,
    buttons: [{ text: T('Закрыть'), onClick: (self) => self.close() }],
  });
  sheet.body.addEventListener('click', (event) => {
    const chosen = findClosestTarget(event, '[data-way]')?.dataset['way'];
    if (!chosen || sheet.closed) return;
    vibrate();
    if (chosen === 'backup')
      return void saveBackupFile().then(() => reconcileHtml($('.data-history', sheet.body), renderBackupHistory(doc)));
    sheet.close();
    setTimeout(chosen === 'excel' ? openExportSheet : restoreBackup, SHEET_CLOSING_MS);
  });
}
