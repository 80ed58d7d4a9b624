/**
 * Handles the app going to the background and coming back. The host may call `onPause` twice in a row, which does no
 * harm.
 */
import { engine } from '../../diary/engine';
import { native } from '../../foundation/native';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { candles } from '../../market/candles';
import { series } from '../../market/series';
import { runOrLogError, runAllOrLogErrors } from '../run-or-log-error';
import { updateBell } from '../frame/bell';
import { loop } from './loop';
import { refreshLiveFigures } from './refresh-live';
import { applyColorScheme } from '../appearance/theme';
import { state } from '../state';
import { isSheetOpen } from '../../foundation/ui/sheets/stack';
import { setIsWindowHidden } from '../../foundation/ui/motion/frames';

export function pauseApp(): void {
  runAllOrLogErrors('pause', [
    () => QZ.lock?.paused(),
    store.leave,
    () => QZ.cloud?.flush(),
    () => QZ.notice?.onPause(),
    series.flushHourly,
    () => candles.flush(true),
  ]);
  if (native.desktop) {
    // The desktop program continues to update prices while it is in the tray. Only drawing stops.
    setIsWindowHidden(true);
    return;
  }
  state.paused = true;
  runAllOrLogErrors('pause', [
    () => QZ.alerts?.flush(),
    () => QZ.alerts?.sync(),
    // Deleting this file tells the host's background job to check the alerts from now on.
    () => native.available && native.sync('deleteFile', 'fg.json'),
  ]);
}

function resumeFromTray(): void {
  runAllOrLogErrors('resume', [
    () => setIsWindowHidden(false),
    refreshLiveFigures,
    () => loop.tick(true),
    () => QZ.cond?.onResume(),
    () => QZ.notice?.onResume(),
  ]);
}

export function resumeApp(): void {
  runOrLogError('resume', () => QZ.lock?.resumed());
  if (!state.paused) {
    if (native.desktop) resumeFromTray();
    return;
  }
  state.paused = false;
  runAllOrLogErrors('resume', [
    () => QZ.alerts?.pullNative(),
    updateBell,
    () => QZ.server?.flush?.(),
    () => QZ.server?.ping(true),
    () => QZ.cloud?.check(),
    () => QZ.cond?.onResume(),
    () => QZ.notice?.onResume(),
    () => QZ.apiLinks?.onResume(),
    () => QZ.update?.onResume(),
    () => engine.get()?.settings.theme === 'system' && applyColorScheme(),
    () => loop.tick(true),
    () => candles.sync().catch(() => {}),
  ]);
}

/** Opens the history of alerts. Called when the user taps a notification while the app runs. */
export function openAlertHistory(): void {
  QZ.alerts?.pullNative();
  updateBell();
  if (!isSheetOpen()) QZ.forms?.alertsSheet?.('history');
}
