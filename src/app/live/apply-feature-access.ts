/**
 * Updates the navigation, the page and the theme after a change of the available features and themes. This happens when
 * the server's owner has changed them, or when a theme's season begins or ends.
 */
import { engine } from '../../diary/engine';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { redrawApp } from '../frame/redraw';
import { renderShell } from '../frame/shell';
import { getMessageIfSeasonChanged } from '../appearance/season';
import { applyAppearanceSettings } from '../appearance/settings';
import { displayedSkin } from '../appearance/displayed-skin';
import { getChosenSkin, getActiveSkin } from '../appearance/skins';
import { canOpenPage, getFeatureAccessFingerprint } from '../pages/feature-access';
import { goToPage } from '../pages/navigation';
import { state } from '../state';
import { refreshLiveFigures } from './refresh-live';
import { isSheetOpen } from '../../foundation/ui/sheets/stack';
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
  const chosen = getChosenSkin();
  const name = { n: T(chosen.name) };
  if (season) toast(season, 'ok', 5200);
  else if (getActiveSkin().id !== chosen.id)
    toast(T('Тема «{n}» сейчас недоступна — включена «Стандартная»', name), '', 4200);
  else toast(T('Тема «{n}» снова с вами', name), 'ok', 3200);
}

export function applyFeatureAndThemeAvailability(): void {
  if (!engine.get() || !$('#app')) return;
  const season = getMessageIfSeasonChanged();
  if (displayedSkin.id !== null && displayedSkin.id !== getActiveSkin().id) {
    applyAppearanceSettings();
    redrawApp();
    refreshLiveFigures();
    explainThemeChange(season);
  } else if (shownFeatures !== getFeatureAccessFingerprint()) {
    renderShell();
    const { view } = state;
    goToPage(view !== null && canOpenPage(view) ? view : 'overview', { noHash: true });
  } else if (state.view === 'overview') {
    QZ.cond?.mountBanner($('#ov-banner'));
  } else if (state.view === 'themes' && !isSheetOpen()) {
    goToPage('themes', { noHash: true });
  }
  rememberDisplayedThemeAndFeatures();
}
