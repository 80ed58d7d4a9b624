import { QZ } from '../../qz';

/** What lay over the living themes has gone. */
export function wakeThemes(): void {
  for (const theme of [QZ.wx, QZ.snow, QZ.spb, QZ.fb, QZ.bull]) {
    try {
      theme?.wake();
    } catch (error) {
      console.warn('theme', error);
    }
  }
}
