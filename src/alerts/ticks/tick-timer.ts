import { native } from '../../foundation/native';

/**
 * Returns a function that starts the timer, or restarts it. `intervalOverrideName` is the name of a global variable
 * that can set another interval. Nothing is checked while the page is hidden, because the background job does that. The
 * Windows program goes on, because it works in the tray.
 */
export function createAlertTimerRestarter(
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
