/** The sheet with the installed version, the available one and the progress of its download. */
import { errorText } from '../../account/client/error-text';
import { app } from '../../app/app';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { native } from '../../foundation/native';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { isOlderThan } from '../../foundation/time/age';
import { MINUTE } from '../../foundation/time/durations';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { renderAppHeader } from '../head';
import { hint, renderSettingsWarning } from '../texts';
import { available, check, inApp, record, isCheckSuccessful } from './check';
import {
  type UpdateDownload,
  install,
  installState,
  isInvalidUpdateFile,
  ready,
  isDownloading,
  viaBrowser,
  why,
} from './install';
import type { UpdateBuild } from './versions';
import { haptic } from '../../foundation/ui/elements';
import { renew } from '../../foundation/ui/reconcile-html';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { relTime, fmtDate } from '../../foundation/time/date-text';
import { num } from '../../foundation/text/numbers';
import { closestTarget } from '../../foundation/ui/click-delegation';

/**
 * Draws one sheet from the download state, the check record and a small state of its own, and
 * draws it again when a check starts or ends and when `installState.onStep` is called. A press on
 * a button is passed by its `data-upd` name to the function that does the work, and the result
 * comes back through the same redraw. No second sheet opens while one is open. The constant is the
 * age, ten minutes, with which the last recorded check is compared when the sheet opens.
 */
const ASKS_AFTER = 10 * MINUTE;

/**
 * The state of a check as this sheet knows it. An empty object means that nothing is running and
 * there is no error to show.
 */
interface Asking {
  checking?: boolean;
  error?: string;
}

let shown: Sheet | null = null;

/**
 * A megabyte counts as 1,048,576 bytes here, so 5,242,880 bytes are 5.
 */
function megabytes(bytes: number): string {
  return num(bytes / 2 ** 20, 1);
}

/** Until the first data arrives, both sizes have a unit. */
function progress({ done, total }: UpdateDownload): Markup {
  // 3 of 12 MB give 25. The cap keeps the bar within its track if more bytes arrive than
  // announced, and a total of 0 gets a fixed share instead of a division by zero.
  const share = total > 0 ? Math.min(100, Math.round((done / total) * 100)) : 5;
  const amounts = `${megabytes(done)}${done > 0 ? '' : ` ${T('МБ')}`} / ${megabytes(total)} ${T('МБ')}`;
  return html`<div><div class="upd-bar" role="progressbar" aria-valuenow="${share}"><i style="width:${share}%"></i></div>
    <p class="hint" id="upd-done">${total > 0 ? amounts : T('Загрузка…')}</p></div>`;
}

/** `canTryBrowser`: the download in the app has failed, but the browser may succeed. */
function notes(isInApp: boolean, canTryBrowser: boolean): MarkupPart {
  if (native.desktop) {
    return hint(
      isInApp
        ? T(
            'Установщик скачается прямо в программу и запустится сам: Jovimar закроется и обновится, данные сохранятся.',
          )
        : T('Скачается установщик. Запустите его — он обновит программу поверх этой версии, данные сохранятся.'),
    );
  }
  if (!native.available) {
    return hint(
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
  // In the app, only the first text is shown until a download fails; if the browser may then
  // succeed, its button and the last text join it. Outside the app, only the last text remains.
  return [isInApp && hint(inside), isInApp && canTryBrowser && browser, (!isInApp || canTryBrowser) && hint(outside)];
}

function mainLabel(isInApp: boolean, failed: boolean): string {
  if (!isInApp) return T('Скачать');
  // This comes before the look at `failed`, so a file that is ready is offered for installation
  // even if an error is recorded.
  if (ready()) return T('Установить');
  return failed ? T('Повторить') : T('Скачать и установить');
}

function offer(build: UpdateBuild): Markup {
  const { download } = installState;
  // An error counts only for the version on offer, so a failed download of an older build doesn't
  // turn the button of a newer one into a retry.
  const err = download?.version === build.version ? download.err : null;
  const [isInApp, failed] = [inApp(build), err !== null];
  const size = build.size > 0 && html`<span class="hint">${megabytes(build.size)} ${T('МБ')}</span>`;
  const day = build.at && html`<p class="hint">${T('Вышла {d}', { d: fmtDate(build.at.slice(0, 10)) })}</p>`;
  return html`<div class="upd-offer"><div><p class="upd-version"><b class="fig">${build.version}</b>${size}<span class="badge cnt">${T('Новая версия')}</span></p>${day}</div>
    <div class="upd-step">${download && isDownloading() && progress(download)}${err && renderSettingsWarning(T('Не скачалось: {e}', { e: why(err) }))}</div>
    <button type="button" class="btn primary" data-upd="install" ${isDownloading() && html`disabled`}>${icon('download')}${mainLabel(isInApp, failed)}</button>
    ${notes(isInApp, err !== null && !isInvalidUpdateFile(err))}</div>`;
}

function stateLine({ checking, error }: Asking): MarkupPart {
  if (checking) return html`<p class="upd-state">${icon('refresh')}${T('Проверяю…')}</p>`;
  if (error) return renderSettingsWarning(error);
  // The success line needs both conditions: without the second, a check that failed quietly would
  // look like proof that this version is the latest.
  return (
    !available() &&
    isCheckSuccessful() &&
    html`<p class="upd-state good">${icon('check')}${T('У вас последняя версия')}</p>`
  );
}

function markup(asking: Asking, logo: Markup): Markup {
  const { checkedAt } = record.get();
  const build = available();
  const lines = [
    T('Установлена версия {v}', { v: app.version || '—' }),
    checkedAt !== null && T('Проверено {t}', { t: relTime(checkedAt) }),
  ];
  return html`${renderAppHeader('Jovimar', lines, logo)}<div class="upd-step" aria-live="polite">${stateLine(asking)}</div><div class="upd-step">${build && offer(build)}</div>
    <button type="button" class="btn" data-upd="check">${icon('refresh')}${T('Проверить обновления')}</button>`;
}

export function sheet(): void {
  if (shown && !shown.closed) return;
  const { checkedAt } = record.get();
  const logo = app.logo();
  let asking: Asking = { checking: checkedAt === null };
  shown = openSheet({
    title: T('Обновление'),
    cls: 'upd-sheet',
    // Closing the sheet doesn't cancel a download here. It only replaces the callback, so that
    // later steps don't redraw a closed sheet.
    onClose() {
      installState.onStep = () => {};
    },
  });
  const { body } = shown;
  // A call without an argument keeps the last state, such as an error on display, while `draw({})`
  // clears it.
  const draw = (now = asking): void => {
    asking = now;
    renew(body, markup(asking, logo));
  };
  const checkNow = (): void => {
    draw({ checking: true });
    check(true).then(
      () => draw({}),
      (error: unknown) => draw({ error: errorText(error) }),
    );
  };
  const actions: Record<string, () => unknown> = { check: checkNow, browser: viaBrowser, install };
  // One listener on the body also serves buttons that a later redraw adds, such as the one for the
  // browser.
  body.addEventListener('click', (event) => {
    const pressed = closestTarget(event, '[data-upd]');
    if (!pressed) return;
    haptic();
    actions[pressed.dataset['upd'] ?? '']?.();
  });
  installState.onStep = draw;
  draw();
  // The app started this check itself, so an error isn't shown.
  const ended = (): void => draw({});
  check(isOlderThan(checkedAt, ASKS_AFTER)).then(ended, ended);
}
