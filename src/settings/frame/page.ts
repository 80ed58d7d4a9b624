/** The parts that all settings pages share. One page is open at a time, and this module handles its clicks. */
import { app } from '../../app/app';
import type { View } from '../../app/views';
import { engine } from '../../diary/engine';
import type { EpochMilliseconds } from '../../diary/types';
import type { Settings } from '../../diary/settings';
import type { EventName } from '../../foundation/bus';
import { on } from '../../foundation/bus';
import type { Markup } from '../../foundation/text/markup';
import { findClickHandler, type ClickHandlers } from '../../foundation/ui/click-delegation';
import { type SettingsField, trackFieldEdits, discardEditOfRemovedField } from './field-edits';
import { $, vibrate } from '../../foundation/ui/elements';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';

export interface SettingsPage {
  renderMarkup(settings: Settings): Markup;
  /**
   * Renders the markup in which the search looks for settings. By default this is the markup of `renderMarkup`, which
   * isn't suitable if it also sends requests to the server.
   */
  renderMarkupForSearch?(): Markup;
  /**
   * Called each time the app has rendered the whole page: when the user opens it, and for example after a change of the
   * diary. Not called when `redrawSettingsPage` updates the open page.
   */
  onOpened?(host: HTMLElement): void;
  /** Handles clicks in markup that another module renders. Returns true if the click was handled. */
  handlePageClick?(event: MouseEvent): boolean;
  clickHandlers?: ClickHandlers;
  /** Click handlers by the value of the attribute `data-s`. */
  actions?: Readonly<Record<string, () => unknown>>;
  /** Called when the user has finished editing a field, by leaving it, choosing a value or pressing Enter. */
  onFieldEntered?(field: SettingsField): void;
  /**
   * Called when today's figures have been recalculated, for example with new prices, to update what depends on them.
   * The page isn't redrawn then.
   */
  onPricesChanged?(host: HTMLElement): void;
  /** The app events after which the page is redrawn. */
  redrawEvents?: readonly EventName[];
}

/** The delay until the page's opening animation has ended. */
const SLIDE_MS = 280;
const HIGHLIGHT_MS = 1600;

let openPage: { page: SettingsPage; host: HTMLElement } | null = null;
/**
 * How long to wait for the row that was chosen in the search, because the row may appear only after a server's
 * response.
 */
const HIGHLIGHT_TIMEOUT_MS = 15_000;
/** The row to highlight after it was chosen in the search. */
let highlightTarget: { key: string; until: EpochMilliseconds } | null = null;

/** Updates the open page in place, so that fields being edited keep their text. */
export function redrawSettingsPage(): void {
  const settings = engine.get()?.settings;
  if (openPage && settings) reconcileHtml(openPage.host, openPage.page.renderMarkup(settings));
}

/** Saves changed settings and redraws the page. `successText` is shown once they are stored. */
export function saveSettings(changes: Partial<Settings>, successText?: string): void {
  const settings = engine.get()?.settings;
  if (!settings) return;
  Object.assign(settings, changes);
  void app.saveChange(successText);
  redrawSettingsPage();
}

export function openSettingsGroup(group: string, rowKey: string | null = null): void {
  vibrate();
  highlightTarget = rowKey === null ? null : { key: rowKey, until: Date.now() + HIGHLIGHT_TIMEOUT_MS };
  app.go(`set-${group}`, { dir: 1 });
}

/**
 * Scrolls to the setting that was chosen in the search and highlights its row. If the page is redrawn meanwhile, the
 * new row stays highlighted for the rest of the time.
 */
function highlightRow(host: HTMLElement): void {
  if (!highlightTarget || !host.isConnected) return;
  const row = $(`[data-key="${highlightTarget.key}"]`, host);
  if (!row) return;
  highlightTarget.until = Math.min(highlightTarget.until, Date.now() + HIGHLIGHT_MS);
  row.scrollIntoView({ behavior: 'smooth', block: 'center' });
  row.classList.add('sought');
  setTimeout(() => row.classList.remove('sought'), highlightTarget.until - Date.now());
}

function handleClick(page: SettingsPage, event: MouseEvent): void {
  if (page.handlePageClick?.(event)) return;
  findClickHandler(event, { ...page.clickHandlers, s: (action) => page.actions?.[action]?.() })?.();
}

export function createSettingsView(page: SettingsPage): View {
  let removers: (() => void)[] = [];
  return {
    render(host) {
      openPage = { page, host };
      redrawSettingsPage();
      host.addEventListener('click', (event) => handleClick(page, event));
      removers = [
        ...(page.redrawEvents ?? []).map((event) => on(event, redrawSettingsPage)),
        // `update` isn't called while the portfolio is empty.
        on('live', () => page.onPricesChanged?.(host)),
      ];
      page.onOpened?.(host);
      trackFieldEdits(host, (field) => page.onFieldEntered?.(field));
      if (highlightTarget && highlightTarget.until < Date.now()) highlightTarget = null;
      if (highlightTarget) setTimeout(() => highlightRow(host), SLIDE_MS);
    },
    update() {},
    destroy() {
      openPage = null;
      for (const remove of removers) remove();
      discardEditOfRemovedField();
    },
  };
}
