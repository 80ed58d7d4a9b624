/** What all pages of the settings share: one is shown at a time, and its presses come to one handler. */
import { app } from '../../app/app';
import type { View } from '../../app/views';
import { engine } from '../../diary/engine';
import type { EpochMilliseconds } from '../../diary/types';
import type { Settings } from '../../diary/settings';
import type { EventName } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import type { Markup } from '../../foundation/text/markup';
import { findClickHandler, type ClickHandlers } from '../../foundation/ui/click-delegation';
import { type SettingsField, trackFieldEdits, dropUnfinishedEdit } from './field-edits';
import { $, haptic } from '../../foundation/ui/elements';
import { renew } from '../../foundation/ui/reconcile-html';

export interface SettingsPage {
  markup(settings: Settings): Markup;
  /** The same for whoever only looks what is there, where `markup` also asks the server. */
  markupForSearch?(): Markup;
  /** Once for each drawing by the shell, when the markup stands. */
  onOpened?(host: HTMLElement): void;
  /** A body that another module draws hears a press first. True when it took it. */
  handlePageClick?(event: MouseEvent): boolean;
  clickHandlers?: ClickHandlers;
  /** By the value of `data-s`. */
  actions?: Readonly<Record<string, () => unknown>>;
  /** The person has finished with a field. */
  onFieldEntered?(field: SettingsField): void;
  /** The prices have moved on. */
  live?(host: HTMLElement): void;
  /** Events of the bus after which the page says something else. */
  redrawEvents?: readonly EventName[];
}

/** The page has slid in by then. */
const SLIDE_MS = 280;
const LIT_MS = 1600;

let shown: { page: SettingsPage; host: HTMLElement } | null = null;
/** A row may come with a server's answer. */
const SOUGHT_MS = 15_000;
/** The row that a hit of the search leads to. */
let sought: { key: string; until: EpochMilliseconds } | null = null;

/** Brings the shown page up to date in place: a field that is typed in and a press under way stay. */
export function redraw(): void {
  const settings = engine.get()?.settings;
  if (shown && settings) renew(shown.host, shown.page.markup(settings));
}

/** Stores what the person chose, and shows it. `done` is said once it is written. */
export function saveSettings(chosen: Partial<Settings>, done?: string): void {
  const settings = engine.get()?.settings;
  if (!settings) return;
  Object.assign(settings, chosen);
  void app.saveChange(done);
  redraw();
}

export function openSettingsGroup(group: string, key: string | null = null): void {
  haptic();
  sought = key === null ? null : { key, until: Date.now() + SOUGHT_MS };
  app.go(`set-${group}`, { dir: 1 });
}

/** The page may be drawn anew while the row is lit: then the new one goes on. */
function light(host: HTMLElement): void {
  if (!sought || !host.isConnected) return;
  const row = $(`[data-key="${sought.key}"]`, host);
  if (!row) return;
  sought.until = Math.min(sought.until, Date.now() + LIT_MS);
  row.scrollIntoView({ behavior: 'smooth', block: 'center' });
  row.classList.add('sought');
  setTimeout(() => row.classList.remove('sought'), sought.until - Date.now());
}

function onClick(page: SettingsPage, event: MouseEvent): void {
  if (page.handlePageClick?.(event)) return;
  findClickHandler(event, { ...page.clickHandlers, s: (action) => page.actions?.[action]?.() })?.();
}

export function createSettingsView(page: SettingsPage): View {
  let removers: (() => void)[] = [];
  return {
    render(host) {
      shown = { page, host };
      redraw();
      host.addEventListener('click', (event) => onClick(page, event));
      removers = (page.redrawEvents ?? []).map((event) => QZ.on(event, redraw));
      page.onOpened?.(host);
      trackFieldEdits(host, (field) => page.onFieldEntered?.(field));
      if (sought && sought.until < Date.now()) sought = null;
      if (sought) setTimeout(() => light(host), SLIDE_MS);
    },
    update: () => shown && page.live?.(shown.host),
    destroy() {
      shown = null;
      for (const remove of removers) remove();
      dropUnfinishedEdit();
    },
  };
}
