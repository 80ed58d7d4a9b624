import { QZ } from '../../qz';

/** Restarts the animated themes. They stop drawing while a sheet covers them or the window is hidden. */
export function restartAnimatedThemes(): void {
  for (const theme of [QZ.wx, QZ.snow, QZ.spb, QZ.fb, QZ.bull]) {
    try {
      theme?.wake();
    } catch (error) {
      console.warn('theme', error);
    }
  }
}
