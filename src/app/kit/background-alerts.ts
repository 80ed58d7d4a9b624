/**
 * Texts on who checks the alerts while the app is in the background: a job on Android, the app itself on Windows, and
 * nobody in a browser.
 */
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { parseJson } from '../../foundation/storage/parse-json';

export function explainBrowserAlertsNeedOpenApp(): string | false {
  return !native.available && T('В браузере оповещения проверяются, пока приложение открыто и видно.');
}

export function readTrayAndAutostartSettings(): { tray: boolean; autostart: boolean } {
  const stored = parseJson<{ closeToTray?: unknown; autostart?: unknown }>(String(native.sync('desktop')));
  return { tray: stored?.closeToTray !== false, autostart: stored?.autostart === true };
}

export function describeTrayMode(): string {
  return T(
    'Крестик прячет окно, приложение продолжает обновлять котировки и присылать оповещения. Выйти — правой кнопкой по значку в трее.',
  );
}

/**
 * Explains who checks the alerts in the background. `androidText` is used on Android, where a background job checks
 * them. The result is empty on Windows if closing the window ends the app.
 */
export function explainWhoChecksBackgroundAlerts(androidText: string): string {
  if (native.desktop) return readTrayAndAutostartSettings().tray ? describeTrayMode() : '';
  return explainBrowserAlertsNeedOpenApp() || androidText;
}
