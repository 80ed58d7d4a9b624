/** The interface in another language. */
import { engine } from '../../diary/engine';
import { QZ } from '../../foundation/qz';
import { redrawAll } from '../frame/redraw';
import { refreshLive } from '../live/refresh-live';
import { save } from '../save';
import { tellHostLanguage } from './settings';
import { speak } from './speak';

export function setLanguage(code: string): void {
  const settings = engine.get()?.settings;
  if (!settings) return;
  settings.lang = code;
  save();
  speak(code);
  tellHostLanguage();
  redrawAll();
  refreshLive();
  QZ.alerts?.sync();
}

/** A language with a file of its own is drawn in English first, and once more when the file has come. */
export function drawInLanguage(code: string): void {
  if (!engine.get()) return;
  redrawAll();
  if (QZ.setup?.isOpen()) QZ.setup.redraw();
  QZ.alerts?.sync();
  QZ.emit('lang', code);
}
