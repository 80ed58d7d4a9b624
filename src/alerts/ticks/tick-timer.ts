import { native } from '../../foundation/native';

/**
 * Returns a function that starts or restarts a timer for `checkAlerts`. While the page is hidden, the timer doesn't
 * call `checkAlerts`; on a phone, the native host's background job checks the alerts then. In the Windows program the
 * timer always calls `checkAlerts`, because this program also works in the tray. `intervalVariableName` is the name of
 * a global variable that can set another interval.
 */
export function createRestartableAlertTimer(
  checkAlerts: () => unknown,
  intervalVariableName: string,
  defaultMs: number,
): () => void {
  let timer: ReturnType<typeof setInterval> | undefined;
  return () => {
    clearInterval(timer);
    const intervalMs = Number(Reflect.get(globalThis, intervalVariableName)) || defaultMs;
    timer = setInterval(() => (native.desktop || !document.hidden) && checkAlerts(), intervalMs);
  };
}
