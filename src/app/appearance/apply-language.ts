/**
 * Applies the language of the interface. Chinese needs a font of its own; the page is drawn again when the font has
 * loaded.
 */
import { on } from '../../foundation/bus';
import { i18n } from '../../foundation/i18n';
import { getLocalItem, setLocalItem } from '../../foundation/storage/local-storage';
import { loadChineseFont, loadFontsFor } from '../../foundation/text/fonts';

const LAST_LANGUAGE_KEY = 'qz-lang';

let chineseLoading: Promise<void> | undefined;

// Texts that couldn't be loaded are requested again once there is a connection. Until then the app is in English.
on('net:online', () => void i18n.load(i18n.lang));
on('server:conn', (answers) => answers && void i18n.load(i18n.lang));

async function loadChinese(): Promise<void> {
  await loadChineseFont();
  if (await loadFontsFor(Object.values(i18n.dict['zh'] ?? {}))) i18n.arrived('zh');
}

/**
 * Loads the texts of the language that was used last. Called at the start, before the diary with the language setting
 * is open.
 */
export function loadLastUsedLanguage(): Promise<boolean> {
  return i18n.load(getLocalItem(LAST_LANGUAGE_KEY) ?? 'ru');
}

export function applyLanguage(languageCode: string): void {
  i18n.set(languageCode);
  setLocalItem(LAST_LANGUAGE_KEY, i18n.lang);
  if (i18n.lang === 'zh') chineseLoading ??= loadChinese();
}
