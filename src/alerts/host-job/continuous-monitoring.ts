/**
 * Continuous monitoring on Android, where the background job checks rules without a pause, and the signal that the app
 * is in the foreground.
 */
import { state } from '../../app/state';
import { engine } from '../../diary/engine';
import { getDeviceSettings } from '../../foundation/device-settings';
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';

/** The native host writes this file when the user stops the monitoring from its notification. */
export const MONITORING_STOPPED_FILE = 'watch-off.json';

export function isAndroidApp(): boolean {
  return native.available && !native.desktop;
}

/**
 * Writes the current time to a file of the Android app. As long as this time is recent, the background job leaves the
 * checks to the app. Does nothing while the app is in the background.
 */
export function writeHeartbeat(): void {
  // A check that is still running when the app goes to the background must not stop the job.
  if (isAndroidApp() && !state.paused) native.sync('writeFile', 'fg.json', String(Date.now()));
}

/** Whether continuous monitoring is possible here. It needs the Android app and a server. */
export function isContinuousMonitoringAvailable(): boolean {
  return isAndroidApp() && Boolean(QZ.server?.enabled());
}

/** Whether continuous monitoring is available and the user has switched it on. */
export function isContinuousMonitoringOn(): boolean {
  const doc = engine.get();
  return isContinuousMonitoringAvailable() && doc !== null && getDeviceSettings(doc).alertWatch2 === true;
}
