/**
 * Updates the navigation, the page and the theme after a change of the available features and themes. This happens when
 * the server's owner has changed them, or when a theme's season begins or ends.
 */
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { redrawApp } from '../frame/redraw';
import { renderShell } from '../frame/shell';
import { seasonCheck } from '../appearance/season';
import { applySettings } from '../appearance/settings';
import { displayedSkin } from '../appearance/displayed-skin';
import { chosenSkin, skin } from '../appearance/skins';
import { featureOk, getFeatureAccessFingerprint } from '../pages/feature-access';
import { go } from '../pages/navigation';
import { state } from '../state';
import { refreshLive } from './refresh-live';
import { sheetOpen } from '../../foundation/ui/sheets/stack';
import { $ } from '../../foundation/ui/elements';
import { toast } from '../../foundation/ui/toasts';

/** Identifies the features that were available when the screen was last updated; null before the first time. */
let shownFeatures: string | null = null;

/** Stores which theme is displayed and which features are available, so that a later change can be detected. */
export function rememberDisplayedThemeAndFeatures(): void {
  displayedSkin.update();
  shownFeatures = getFeatureAccessFingerprint();
}

function explainThemeChange(season: string | null): void {
  const chosen = chosenSkin();
  const name = { n: T(chosen.name) };
  if (season) toast(season, 'ok', 5200);
  else if (skin().id !== chosen.id) toast(T('Тема «{n}» сейчас недоступна — включена «Стандартная»', name), '', 4200);
  else toast(T('Тема «{n}» снова с вами', name), 'ok', 3200);
}

export function applyFeatureAndThemeAvailability(): void {
  if (!engine.get() || !$('#app')) return;
  const season = seasonCheck();
  if (displayedSkin.id !== null && displayedSkin.id !== skin().id) {
    applySettings();
    redrawApp();
    refreshLive();
    explainThemeChange(season);
  } else if (shownFeatures !== getFeatureAccessFingerprint()) {
    renderShell();
    const { view } = state;
    go(view !== null && featureOk(view) ? view : 'overview', { noHash: true });
  } else if (state.view === 'overview') {
    QZ.cond?.mountBanner($('#ov-banner'));
  } else if (state.view === 'themes' && !sheetOpen()) {
    go('themes', { noHash: true });
  }
  rememberDisplayedThemeAndFeatures();
}
