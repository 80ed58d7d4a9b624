/** Shows one chart over the whole page. */
import { runOrLogError } from '../../app/run-or-log-error';
import { renderNetworkIndicator, updateNetworkIndicators } from '../../app/frame/network-status';
import { type Overlay, state } from '../../app/state';
import type { LiveView } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { native } from '../../foundation/native';
import { on } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { html } from '../../foundation/text/markup';
import { restoreFocus, trapFocus, focusDialog } from '../../foundation/ui/focus';
import { closePopoverAnchoredIn } from '../../foundation/ui/menus/popover';
import { getOpenSheets } from '../../foundation/ui/sheets/stack';
import './fullscreen-chart.css';
import { $, createElementFromMarkup, requireElement } from '../../foundation/ui/elements';
import { scrollToHorizontalCenter } from '../../foundation/ui/scroll-to-center';

export interface FullscreenWidget {
  live?(view: LiveView): void;
  /** Called when prices arrive while the diary is empty and has no live figures. */
  onPrices?(): void;
  redraw?(): void;
  /** Calls `close`, but asks the user first if closing the chart would end something, such as a replay. */
  beforeClosing?(close: () => void): void;
  destroy?(): void;
}

/**
 * Closes the chart with Escape. The listener is on the window, so that drawing tools, menus and sheets can handle the
 * key first. In the Windows program, the native app handles the key.
 */
function handleEscape(event: KeyboardEvent): void {
  if (event.key === 'Escape' && !event.defaultPrevented && !native.desktop) QZ.onBack?.();
}

export function openChartInFullscreen<W extends FullscreenWidget>(
  title: string,
  createWidget: (body: HTMLElement) => W,
): Overlay & { widget: W } {
  runOrLogError('overlay', () => state.overlay?.close());
  const opener = document.activeElement;
  const layer =
    createElementFromMarkup(html`<div class="chart-overlay" role="dialog" aria-modal="true" aria-label="${title}" tabindex="-1">
    <header class="chart-overlay-head"><h2 class="title ell">${title}</h2>${renderNetworkIndicator()}
      <button type="button" class="icon-btn" data-close aria-label="${T('Закрыть')}">${icon('close')}</button></header>
    <div class="chart-overlay-body"></div></div>`);
  document.body.append(layer);
  updateNetworkIndicators();
  focusDialog(layer);

  const unlisten = on('live', (view) => view || handle.widget.onPrices?.());
  const handle = {
    widget: createWidget(requireElement(layer, '.chart-overlay-body')),
    close(): void {
      const { widget } = handle;
      if (widget.beforeClosing) widget.beforeClosing(removeLayer);
      else removeLayer();
    },
  };
  const removeLayer = (): void => {
    if (!layer.isConnected) return;
    removeEventListener('keydown', handleEscape);
    unlisten();
    closePopoverAnchoredIn(layer);
    // Sheets that were opened beside the chart, such as an indicator's settings, are useless without it.
    for (const sheet of getOpenSheets().filter(({ modeless }) => modeless)) sheet.close();
    restoreFocus(layer, opener);
    layer.remove();
    if (state.overlay === handle) state.overlay = null;
    handle.widget.destroy?.();
  };
  requireElement(layer, '[data-close]').addEventListener('click', handle.close);
  layer.addEventListener('keydown', (event) => {
    if (event.key !== 'Tab') return;
    // The event isn't passed on. Otherwise a sheet under the chart would take the focus.
    event.stopPropagation();
    trapFocus(layer, event);
  });
  addEventListener('keydown', handleEscape);
  scrollToHorizontalCenter($('.tv-tf .active', layer));
  state.overlay = handle;
  return handle;
}
