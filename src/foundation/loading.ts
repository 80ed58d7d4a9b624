import { el } from './elements';
import { T } from './i18n';
import { html } from './markup';

let overlay: HTMLElement | null = null;

/** Covers the page during a long step. One overlay, not counted: one `false` takes it away. */
export function loading(on: boolean, text = T('Загрузка…')): void {
  if (!on) {
    overlay?.remove();
    overlay = null;
    return;
  }
  if (!overlay) {
    overlay = el(html`<div class="loading-overlay" role="status"><i class="spinner"></i><p></p></div>`);
    document.body.append(overlay);
  }
  const line = overlay.querySelector('p');
  if (line) line.textContent = text;
}
