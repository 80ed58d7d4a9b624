import { QZ } from '../../qz';

/** Restarts the animated themes after whatever covered them has closed. */
export function wakeThemes(): void {
  for (const theme of [QZ.wx, QZ.snow, QZ.spb, QZ.fb, QZ.bull]) {
    try {
      theme?.wake();
    } catch (error) {
      console.warn('theme', error);
    }
  }
}
