/** A browser whose storage says nothing: the person learns what helps, and the start goes on as soon as it answers. */
import { T } from '../../foundation/i18n';
import { store } from '../../foundation/store';
import { html, put } from '../../foundation/text/markup';
import { $ } from '../../foundation/ui/elements';

const PATIENCE_MS = 5000;

function tell(splash: Element): void {
  put(
    splash,
    html`<div class="splash-center" role="alert">
      <div class="splash-title">${T('Хранилище браузера не отвечает')}</div>
      <p class="splash-help">${T('Приложение не может прочитать ваши записи. Закройте другие его вкладки, а если не поможет — перезапустите браузер. Когда хранилище ответит, приложение откроется само.')}</p>
    </div>`,
  );
}

export async function openStorage(): Promise<void> {
  const splash = $('#splash');
  const timer = setTimeout(() => splash && tell(splash), PATIENCE_MS);
  try {
    await store.open();
  } finally {
    clearTimeout(timer);
    splash?.replaceChildren();
  }
}
