import { native } from '../../foundation/native';

/**
 * Whether the app runs in the background without drawing, as the Windows program does in the tray. Everywhere else a
 * hidden app pauses.
 */
export function isRunningInBackground(): boolean {
  return native.desktop && (native.hiddenWin || document.hidden);
}
