/** Changes the language of the interface, and of the texts that the native host shows. */
import { engine } from '../../diary/engine';
import { emit } from '../../foundation/bus';
import { QZ } from '../../foundation/qz';
import { saveDiaryLater } from '../save';
import { sendLanguageToDesktopApp } from './settings';
import { applyLanguage } from './apply-language';

export function setLanguage(code: string): void {
  const settings = engine.get()?.settings;
  if (!settings) return;
  settings.lang = code;
  saveDiaryLater();
  applyLanguage(code);
  sendLanguageToDesktopApp();
  emit('look:changed');
  QZ.alerts?.sync();
}
