/**
 * Opens the app's storage. If the storage doesn't answer, a message explains what helps, and the start continues as
 * soon as it answers.
 */
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { store } from '../../foundation/store';
import { html, type Markup, setInnerHtml } from '../../foundation/text/markup';
import { $, $$ } from '../../foundation/ui/elements';

const TIMEOUT_MS = 5000;

function renderBrowserHelp(): Markup {
  return html`<div class="splash-title">${T('Браузер не открывает ваши записи')}</div>
    <p class="splash-help">${T('Они на месте. Закройте другие вкладки приложения и освободите место на диске, а если не поможет — перезапустите браузер. Как только записи прочитаются, приложение откроется само.')}</p>`;
}

/**
 * Explains that the native host can't read the diary's file, and offers to start with an empty diary. Without this
 * offer, a user whose file is lost couldn't open the app or restore the diary from the account.
 */
function renderHostHelp(): Markup {
  return html`<div class="splash-title">${T('Файл с записями не читается')}</div>
    <p class="splash-help">${T('Приложение ничего в нём не меняет и откроется само, как только прочитает его. Если не поможет — перезагрузите устройство.')}</p>
    <p class="splash-help">${T('Если файла больше нет, начните заново: на место прежних записей встанет пустой портфель.')}</p>
    <button type="button" class="btn">${T('Начать заново')}</button>`;
}

/**
 * Asks the user to confirm that an empty diary replaces the file. The file may still exist although the host can't read
 * it, and no backup can be made of it.
 */
function renderConfirmation(): Markup {
  return html`<div class="splash-title">${T('Файл с записями не читается')}</div>
    <p class="splash-help">${T('Если файл ещё есть, пустой портфель заменит его. Вернуть записи можно будет только из резервной копии.')}</p>
    <button type="button" class="btn">${T('Отмена')}</button>
    <button type="button" class="btn danger">${T('Начать заново')}</button>`;
}

function showMessage(splash: Element, what: Markup, ...clickHandlers: (() => void)[]): void {
  setInnerHtml(splash, html`<div class="splash-center" role="alert">${what}</div>`);
  $$('button', splash).forEach((button, i) => button.addEventListener('click', () => clickHandlers[i]?.()));
}

function showHelp(splash: Element, continueWithoutFile: () => void): void {
  if (!native.available) return showMessage(splash, renderBrowserHelp());
  showMessage(splash, renderHostHelp(), () =>
    showMessage(splash, renderConfirmation(), () => showHelp(splash, continueWithoutFile), continueWithoutFile),
  );
}

export async function openStorageWithHelpIfSlow(): Promise<void> {
  const splash = $('#splash');
  let timer: ReturnType<typeof setTimeout> | undefined;
  const givenUp = new Promise<void>((continueWithoutFile) => {
    timer = setTimeout(() => splash && showHelp(splash, continueWithoutFile), TIMEOUT_MS);
  });
  try {
    await Promise.race([store.open(), givenUp]);
  } finally {
    clearTimeout(timer);
    splash?.replaceChildren();
  }
}
