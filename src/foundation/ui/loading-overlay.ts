import { createElementFromMarkup } from './elements';
import { restoreFocus, focusDialog } from './focus';
import { T } from '../i18n';
import { html } from '../text/markup';
import './loading-overlay.css';

let overlay: HTMLElement | null = null;
let opener: Element | null = null;

/**
 * Blocks keyboard input to the page while the loading overlay is shown. Otherwise the user could start the same work
 * again by pressing Enter.
 */
function blockKeyboard(cover: HTMLElement): void {
  cover.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (event.key === 'Tab') event.preventDefault();
  });
  opener = document.activeElement;
  focusDialog(cover);
}

/**
 * Shows or hides an overlay over the whole page during long work. A single call with `false` hides the overlay, however
 * many calls have shown it.
 */
export function setLoadingOverlay(on: boolean, text = T('Загрузка…')): void {
  if (!on) {
    if (overlay) restoreFocus(overlay, opener);
    overlay?.remove();
    overlay = null;
    return;
  }
  if (!overlay) {
    overlay = createElementFromMarkup(
      html`<div class="loading-overlay" role="status" tabindex="-1"><i class="spinner"></i><p></p></div>`,
    );
    document.body.append(overlay);
    blockKeyboard(overlay);
  }
  const line = overlay.querySelector('p');
  if (line) line.textContent = text;
}

export async function withLoadingOverlay<Result>(work: () => Promise<Result>): Promise<Result> {
  setLoadingOverlay(true);
  try {
    return await work();
  } finally {
    setLoadingOverlay(false);
  }
}
