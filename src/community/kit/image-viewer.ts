/** Shows pictures on the whole screen, above the page and its sheets. */
import { state } from '../../app/state';
import { clamp } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { restoreFocus, trapFocus, focusDialog } from '../../foundation/ui/focus';
import './image-viewer.css';
import { $, setText, createElementFromMarkup } from '../../foundation/ui/elements';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

const FADE_MS = 200;
const SWIPE_PX = 50;
const STEPS = new Map([
  ['ArrowLeft', -1],
  ['ArrowRight', 1],
]);

function renderViewer(hasSeveral: boolean): Markup {
  const steps = html`<span class="viewer-n"></span>
    <button type="button" data-step="-1" aria-label="‹">${icon('chevL')}</button>
    <button type="button" data-step="1" aria-label="›">${icon('chevR')}</button>`;
  return html`<div class="viewer" role="dialog" aria-modal="true" tabindex="-1"><img alt="" referrerpolicy="no-referrer">
    ${hasSeveral && steps}<button type="button" class="viewer-x" aria-label="${T('Закрыть')}">${icon('close')}</button></div>`;
}

function listenForSwipes(layer: HTMLElement, step: (by: number) => void): void {
  let from = 0;
  layer.addEventListener('touchstart', ({ changedTouches }) => (from = changedTouches[0]?.clientX ?? 0), {
    passive: true,
  });
  layer.addEventListener('touchend', ({ changedTouches }) => {
    const distance = (changedTouches[0]?.clientX ?? from) - from;
    if (Math.abs(distance) > SWIPE_PX) step(-Math.sign(distance));
  });
}

/**
 * Opens the viewer. The caller must make sure that the addresses in `urls` are safe to load. A click beside the picture
 * closes the viewer. If `anyTap` is set, a click on the picture closes it too.
 */
export function openImageViewer(
  urls: readonly string[],
  firstIndex = 0,
  { anyTap: closesOnImageClick = false } = {},
): void {
  const count = urls.length;
  if (count === 0) return;
  const layer = createElementFromMarkup(renderViewer(count > 1));
  const opener = document.activeElement;
  const previousOverlay = state.overlay;
  const overlay = { close, viewer: true };
  let index = clamp(Math.trunc(firstIndex) || 0, 0, count - 1);

  function step(by: number): void {
    index = (index + by + count) % count;
    $('img', layer)?.setAttribute('src', urls[index] ?? '');
    setText($('.viewer-n', layer), `${index + 1} / ${count}`);
  }

  function close(): void {
    if (state.overlay === overlay) state.overlay = previousOverlay;
    layer.classList.remove('show');
    layer.inert = true;
    restoreFocus(layer, opener);
    setTimeout(() => layer.remove(), FADE_MS);
  }

  layer.addEventListener('click', (event) => {
    const by = findClosestTarget(event, '[data-step]')?.dataset['step'];
    if (by) step(Number(by));
    else if (closesOnImageClick || !(event.target instanceof HTMLImageElement)) close();
  });
  // Keys aren't passed on, because a sheet below the viewer would react to Escape and Enter as well.
  layer.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (event.key === 'Escape') close();
    else if (event.key === 'Tab') trapFocus(layer, event);
    else step(STEPS.get(event.key) ?? 0);
  });
  listenForSwipes(layer, step);
  step(0);
  state.overlay = overlay;
  document.body.append(layer);
  focusDialog(layer);
  requestAnimationFrame(() => layer.classList.toggle('show', !layer.inert));
}
