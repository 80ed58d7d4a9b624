/** The sheet with the installed version, the available one and the progress of its download. */
import { getServerErrorText } from '../../account/client/error-text';
import { app } from '../../app/app';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { native } from '../../foundation/native';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { renderAppLogoAndName } from '../app-header';
import { renderHint, renderSettingsWarning } from '../texts';
import {
  getAvailableUpdate,
  checkForUpdate,
  canInstallInApp,
  updateRecord,
  hasLastUpdateCheckSucceeded,
} from './check-for-update';
import {
  type UpdateDownload,
  installUpdate,
  installState,
  isInvalidFileError,
  isUpdateDownloaded,
  isUpdateDownloading,
  downloadUpdateInBrowser,
  describeDownloadError,
} from './install';
import type { UpdateBuild } from './versions';
import { vibrate } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { formatRelativeTime, formatDate } from '../../foundation/time/date-text';
import { formatNumber } from '../../foundation/text/numbers';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

/**
 * Lets the user check for an update, download it and install it, all from one sheet whose content
 * is computed anew for each drawing. The record of the last check and the found build are read
 * from their modules each time, so only the running check and its error are kept here. Opening the
 * sheet first connects it to the download's progress, then draws what is already known, and only
 * then starts a check of its own. The constant is the age limit used for that check.
 */
const CHECK_AFTER = 10 * MINUTE;

/**
 * `checking` wins if both fields are set. With neither, the line about the check depends on the
 * recorded result.
 */
interface CheckState {
  checking?: boolean;
  error?: string;
}

let openedSheet: Sheet | null = null;

function formatMegabytes(bytes: number): string {
  return formatNumber(bytes / 2 ** 20, 1);
}

/**
 * Renders the progress bar of a download. While the size of the file is unknown, the bar is at 5 percent and no sizes
 * are shown.
 */
function renderProgress({ done, total }: UpdateDownload): Markup {
  // With 1 of 3 MB loaded, 33.3 is rounded to 33. Without the test for a known size, 0 / 0 would
  // put NaN into the width and the ARIA value.
  const share = total > 0 ? Math.min(100, Math.round((done / total) * 100)) : 5;
  // Once `done` is above 0, the unit after the second number serves both.
  const amounts = `${formatMegabytes(done)}${done > 0 ? '' : ` ${T('МБ')}`} / ${formatMegabytes(total)} ${T('МБ')}`;
  return html`<div><div class="upd-bar" role="progressbar" aria-valuenow="${share}"><i style="width:${share}%"></i></div>
    <p class="hint" id="upd-done">${total > 0 ? amounts : T('Загрузка…')}</p></div>`;
}

/**
 * Renders a text that explains how the update is downloaded and installed. `canTryBrowser` is true if the download in
 * the app has failed, but may succeed in the browser. The Android app then also shows a button for this.
 */
function renderInstallNotes(isInApp: boolean, canTryBrowser: boolean): MarkupPart {
  // The desktop program is handled first, then the plain browser, so the texts below the two
  // branches are for the Android app alone.
  if (native.desktop) {
    return renderHint(
      isInApp
        ? T(
            'Установщик скачается прямо в программу и запустится сам: Jovimar закроется и обновится, данные сохранятся.',
          )
        : T('Скачается установщик. Запустите его — он обновит программу поверх этой версии, данные сохранятся.'),
    );
  }
  if (!native.available) {
    return renderHint(
      T(
        'Скачается приложение для Android. Дневник этого браузера останется в браузере: чтобы взять его с собой, войдите в аккаунт здесь и там или откройте в приложении резервную копию.',
      ),
    );
  }
  const inside = T(
    'Новая версия встанет поверх этой, данные сохранятся. Android попросит подтвердить установку; в первый раз — разрешить установку из Jovimar.',
  );
  const outside = T(
    'Файл скачает браузер. Когда загрузка закончится, откройте его из уведомления — новая версия встанет поверх этой, данные сохранятся.',
  );
  const browser = html`<button type="button" class="btn" data-upd="browser">${icon('globe')}${T('Скачать через браузер')}</button>`;
  // The last text explains the way through the browser, so it appears if that is the only way or
  // if it is offered after a failure.
  return [
    isInApp && renderHint(inside),
    isInApp && canTryBrowser && browser,
    (!isInApp || canTryBrowser) && renderHint(outside),
  ];
}

/**
 * Outside the app there is neither a retry nor a separate installation step, so the other two
 * states are not looked at.
 */
function getMainButtonText(isInApp: boolean, failed: boolean): string {
  if (!isInApp) return T('Скачать');
  if (isUpdateDownloaded()) return T('Установить');
  return failed ? T('Повторить') : T('Скачать и установить');
}

function renderOffer(build: UpdateBuild): Markup {
  const { download } = installState;
  // If there is no download, its version is undefined and can't equal the build's, so the result
  // is null and nothing is shown as failed.
  const err = download?.version === build.version ? download.err : null;
  const [isInApp, failed] = [canInstallInApp(build), err !== null];
  const size = build.size > 0 && html`<span class="hint">${formatMegabytes(build.size)} ${T('МБ')}</span>`;
  // The first ten characters are the day: `2026-01-01T08:30` becomes `2026-01-01`. A build without
  // a date gets no line.
  const day = build.at && html`<p class="hint">${T('Вышла {d}', { d: formatDate(build.at.slice(0, 10)) })}</p>`;
  // The button is disabled while a download runs, so a second press can't start another one. An
  // invalid file rules out the offer to try the browser.
  return html`<div class="upd-offer"><div><p class="upd-version"><b class="fig">${build.version}</b>${size}<span class="badge cnt">${T('Новая версия')}</span></p>${day}</div>
    <div class="upd-step">${download && isUpdateDownloading() && renderProgress(download)}${err && renderSettingsWarning(T('Не скачалось: {e}', { e: describeDownloadError(err) }))}</div>
    <button type="button" class="btn primary" data-upd="install" ${isUpdateDownloading() && html`disabled`}>${icon('download')}${getMainButtonText(isInApp, failed)}</button>
    ${renderInstallNotes(isInApp, err !== null && !isInvalidFileError(err))}</div>`;
}

function renderCheckState({ checking, error }: CheckState): MarkupPart {
  if (checking) return html`<p class="upd-state">${icon('refresh')}${T('Проверяю…')}</p>`;
  if (error) return renderSettingsWarning(error);
  // Having no available update isn't enough for the good news, because that is also the case when
  // the last check failed.
  return (
    !getAvailableUpdate() &&
    hasLastUpdateCheckSucceeded() &&
    html`<p class="upd-state good">${icon('check')}${T('У вас последняя версия')}</p>`
  );
}

function renderMarkup(asking: CheckState, logo: Markup): Markup {
  const { checkedAt } = updateRecord.get();
  const build = getAvailableUpdate();
  const lines = [
    T('Установлена версия {v}', { v: app.version || '—' }),
    checkedAt !== null && T('Проверено {t}', { t: formatRelativeTime(checkedAt) }),
  ];
  return html`${renderAppLogoAndName('Jovimar', lines, logo)}<div class="upd-step" aria-live="polite">${renderCheckState(asking)}</div><div class="upd-step">${build && renderOffer(build)}</div>
    <button type="button" class="btn" data-upd="check">${icon('refresh')}${T('Проверить обновления')}</button>`;
}

export function openUpdateSheet(): void {
  if (openedSheet && !openedSheet.closed) return;
  const { checkedAt } = updateRecord.get();
  // The logo is fetched once for each opening and reused in every redraw.
  const logo = app.logo();
  // If no check was ever recorded, the sheet opens with the line about a running check. Otherwise
  // the automatic check below runs without a sign of it.
  let asking: CheckState = { checking: checkedAt === null };
  openedSheet = openSheet({
    title: T('Обновление'),
    cls: 'upd-sheet',
    onClose() {
      installState.onProgress = () => {};
    },
  });
  const { body } = openedSheet;
  const draw = (now = asking): void => {
    asking = now;
    reconcileHtml(body, renderMarkup(asking, logo));
  };
  const checkNow = (): void => {
    draw({ checking: true });
    checkForUpdate(true).then(
      () => draw({}),
      (error: unknown) => draw({ error: getServerErrorText(error) }),
    );
  };
  // The keys must match the `data-upd` values in the markup, or a button does nothing.
  const actions: Record<string, () => unknown> = {
    check: checkNow,
    browser: downloadUpdateInBrowser,
    install: installUpdate,
  };
  // The listener sits on the body, which stays while its content is reconciled, so it is added
  // once for each opened sheet.
  body.addEventListener('click', (event) => {
    const pressed = findClosestTarget(event, '[data-upd]');
    if (!pressed) return;
    vibrate();
    actions[pressed.dataset['upd'] ?? '']?.();
  });
  installState.onProgress = draw;
  // This shows the sheet's content at once instead of leaving it empty until the check ends.
  draw();
  // The app started this check itself, so an error isn't shown.
  const ended = (): void => draw({});
  // `checkedAt` was read before this check, so its age is that of the previous one. Both outcomes
  // clear the checking line.
  checkForUpdate(isOlderThan(checkedAt, CHECK_AFTER)).then(ended, ended);
}
