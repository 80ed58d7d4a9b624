/** Who watches the alerts while nobody looks at the app: Android's job, and on Windows the app itself. No browser does. */
import { T } from '../../foundation/i18n';
import { native } from '../../foundation/native';
import { parseJson } from '../../foundation/storage/parse-json';

export function describeBrowserAlertLimit(): string | false {
  return !native.available && T('В браузере оповещения проверяются, пока приложение открыто и видно.');
}

/** The Windows program's own switches. */
export function getDesktopSettings(): { tray: boolean; autostart: boolean } {
  const told = parseJson<{ closeToTray?: unknown; autostart?: unknown }>(String(native.sync('desktop')));
  return { tray: told?.closeToTray !== false, autostart: told?.autostart === true };
}

export function describeTrayMode(): string {
  return T(
    'Крестик прячет окно, приложение продолжает обновлять котировки и присылать оповещения. Выйти — правой кнопкой по значку в трее.',
  );
}

/** `byJob` is true of Android's job alone. */
export function describeBackgroundAlerts(byJob: string): string {
  if (native.desktop) return getDesktopSettings().tray ? describeTrayMode() : '';
  return describeBrowserAlertLimit() || byJob;
}
