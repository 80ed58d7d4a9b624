/** Android's job, while the app is in front and when it watches without a pause. */
import { state } from '../../app/state';
import { engine } from '../../diary/engine';
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';

/** The host writes it when the person stops the watching from its notification. */
export const WATCH_OFF_FILE = 'watch-off.json';

export function isAndroidApp(): boolean {
  return native.available && !native.desktop;
}

/** While this moment is recent, the job leaves the rules to the page. */
export function heartbeat(): void {
  // A tick that was under way when the app left the screen must not call the job off.
  if (isAndroidApp() && !state.paused) native.sync('writeFile', 'fg.json', String(Date.now()));
}

export function watchAvailable(): boolean {
  return isAndroidApp() && Boolean(QZ.server?.enabled());
}

export function watchOn(): boolean {
  return watchAvailable() && engine.get()?.settings.alertWatch2 === true;
}
