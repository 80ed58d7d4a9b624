import { native } from '../../foundation/native';

/**
 * Answers what starts the timer, or starts it anew; the page global of that name may set another pace. A hidden page
 * leaves the looking to the host's job, but the Windows program works on in the tray.
 */
export function createTickTimer(tick: () => unknown, pace: string, usualMs: number): () => void {
  let timer: ReturnType<typeof setInterval> | undefined;
  return () => {
    clearInterval(timer);
    const ms = Number(Reflect.get(globalThis, pace)) || usualMs;
    timer = setInterval(() => (native.desktop || !document.hidden) && tick(), ms);
  };
}
