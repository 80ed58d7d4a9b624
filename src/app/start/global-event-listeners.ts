import { engine } from '../../diary/engine';
import { i18n } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { emit, on } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { refitAllText } from '../../foundation/ui/fit-text';
import { redrawApp } from '../frame/redraw';
import { refreshLiveFigures } from '../live/refresh-live';
import { applyAppearanceSettings } from '../appearance/settings';
import { applyDeviceColorScheme } from '../appearance/theme';
import { goBack } from '../frame/back';
import { addBrowserBackHandler } from '../frame/browser-back';
import { enableUnsavedInputWarning } from '../frame/unsaved-input-warning';
import { applyFeatureAndThemeAvailability } from '../live/apply-feature-access';
import { shrinkHeaderTextsToFit, updatePageAfterResize, goToPage, redrawCurrentPage } from '../pages/navigation';
import { pauseApp, resumeApp } from '../live/pause';
import { state } from '../state';
import { views } from '../views';
import { isSheetOpen } from '../../foundation/ui/sheets/stack';
import { $ } from '../../foundation/ui/elements';

/** Debounces a function: several calls in a short time run it once, after the last. */
function debounce(ms: number, run: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  return () => {
    clearTimeout(timer);
    timer = setTimeout(run, ms);
  };
}

/** Whether a field on the page has the focus. Redrawing the page would interrupt the typing. */
function isTyping(): boolean {
  return document.activeElement?.matches('#view :is(input, textarea, select, [contenteditable])') ?? false;
}

/**
 * Shows the diary after another browser tab has changed it, or after a failed restore has been undone. The diary's
 * settings are applied here without saving them.
 */
function applyOtherTabsChange(): void {
  if (state.view === null) return;
  applyAppearanceSettings();
  refreshLiveFigures({ noView: true });
  redrawApp();
}

function showPageOfAddress(): void {
  const id = location.hash.slice(1);
  if (!id || id === state.view || !views[id]) return;
  QZ.term?.home();
  goToPage(id, { noHash: true });
}

/** Redraws the interface when the translations of its language have been loaded. Until then it is in English. */
function redrawInLanguage(code: string): void {
  if (!engine.get()) return;
  redrawApp();
  if (QZ.setup?.isOpen()) QZ.setup.redraw();
  QZ.alerts?.sync();
  emit('lang', code);
}

export function addGlobalEventListeners(): void {
  document.addEventListener('visibilitychange', () => (document.hidden ? pauseApp() : resumeApp()));
  if (native.desktop) {
    document.addEventListener('keydown', (event) => {
      if (event.key !== 'Escape' || event.defaultPrevented) return;
      event.preventDefault();
      goBack();
    });
  }
  if (!native.available) {
    addBrowserBackHandler();
    enableUnsavedInputWarning();
  }
  addEventListener('hashchange', showPageOfAddress);
  // The page isn't redrawn in full-screen mode, because this would close a full-screen video when the user turns the
  // phone.
  const fit = debounce(120, () => document.fullscreenElement || updatePageAfterResize());
  addEventListener('resize', fit);
  document.addEventListener('fullscreenchange', fit);
  document.fonts?.addEventListener('loadingdone', () => {
    refitAllText();
    shrinkHeaderTextsToFit();
  });
  matchMedia('(prefers-color-scheme: dark)').addEventListener('change', applyDeviceColorScheme);
  i18n.onLoad = redrawInLanguage;

  on('cond', applyFeatureAndThemeAvailability);
  on('notice', () => {
    if (engine.get() && state.view === 'overview') QZ.cond?.mountBanner($('#ov-banner'));
  });
  const showLogos = debounce(400, () => {
    if (isTyping()) showLogos();
    else if (!isSheetOpen() && !views[state.view ?? '']?.findsLogos) redrawCurrentPage();
  });
  on('logos', showLogos);
  on('diary:followed', applyOtherTabsChange);
}
