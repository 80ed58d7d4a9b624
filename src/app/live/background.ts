import { native } from '../../foundation/native';

/** The Windows program works on in the tray, where nothing needs to be drawn. Everywhere else a hidden app pauses. */
export function background(): boolean {
  return native.desktop && (native.hiddenWin || document.hidden);
}
