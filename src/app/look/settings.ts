/** Puts the settings onto the page and the host. */
import { applyLanguage } from './apply-language';
import { engine } from '../../diary/engine';
import { i18n } from '../../foundation/i18n';
import { setLocalItem } from '../../foundation/storage/local-storage';
import { native } from '../../foundation/native';
import { shownSkin } from './shown-skin';
import { announceNewSkins } from './skin-intros';
import { skin } from './skins';
import { applyTheme } from './theme';

/** The host's own texts know three languages. */
export function sendLanguageToHost(): void {
  if (native.desktop) native.sync('desktopSet', 'lang', i18n.base());
}

export function applySettings(): void {
  const settings = engine.get()?.settings;
  if (!settings) return;
  // The language first: the message about a new season is put into words at once.
  applyLanguage(settings.lang);
  announceNewSkins();
  const root = document.documentElement;
  root.dataset['skin'] = skin().id;
  shownSkin.note();
  // For the first frame of the next start.
  setLocalItem('qz-skin', skin().id);
  root.dataset['up'] = 'blue';
  sendLanguageToHost();
  root.style.setProperty('--scale', String(settings.uiScale || 1));
  applyTheme();
  if (native.available) native.sync('keepScreenOn', Boolean(settings.keepScreenOn));
}
