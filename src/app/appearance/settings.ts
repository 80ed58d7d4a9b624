/** Applies the diary's settings for the language, the theme, the text size and whether the screen stays on. */
import { applyLanguage } from './apply-language';
import { engine } from '../../diary/engine';
import { getDeviceSettings } from '../../foundation/device-settings';
import { i18n } from '../../foundation/i18n';
import { setLocalItem } from '../../foundation/storage/local-storage';
import { native } from '../../foundation/native';
import { displayedSkin } from './displayed-skin';
import { introduceNewThemes } from './new-themes';
import { getActiveSkin } from './skins';
import { applyColorScheme } from './theme';

/** Sends the language to the Windows program, which has its own texts in three languages. */
export function sendLanguageToDesktopApp(): void {
  if (native.desktop) native.sync('desktopSet', 'lang', i18n.base());
}

/**
 * Applies the settings for language, theme and text size, and the setting that keeps the screen on. Also introduces
 * themes that are new to this diary: selects them or tells the user about them.
 */
export function applyAppearanceSettings(): void {
  const doc = engine.get();
  if (!doc) return;
  const { settings } = doc;
  // The language is applied first, because the message about a new season is translated right away.
  applyLanguage(settings.lang);
  introduceNewThemes();
  const root = document.documentElement;
  root.dataset['skin'] = getActiveSkin().id;
  displayedSkin.update();
  // The next start of the app reads this value before it draws the first frame.
  setLocalItem('qz-skin', getActiveSkin().id);
  root.dataset['up'] = 'blue';
  sendLanguageToDesktopApp();
  root.style.setProperty('--scale', String(settings.uiScale || 1));
  applyColorScheme();
  if (native.available) native.sync('keepScreenOn', Boolean(getDeviceSettings(doc).keepScreenOn));
}
