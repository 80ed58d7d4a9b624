import { T } from '../../foundation/i18n';
import { $ } from '../../foundation/ui/elements';

/**
 * Disables the button that requests another code and counts down on it, by default for a minute. Returns a function
 * that stops the countdown.
 */
export function startCodeResendCountdown(container: HTMLElement, seconds?: number): () => void {
  const end = performance.now() + (seconds || 60) * 1000;
  const tick = (): void => {
    const button = $<HTMLButtonElement>('[data-au="resend"]', container);
    const n = Math.ceil((end - performance.now()) / 1000);
    if (!button || n <= 0) clearInterval(timer);
    if (!button) return;
    button.disabled = n > 0;
    button.textContent = n > 0 ? T('Новый код через {n} сек', { n }) : T('Отправить код ещё раз');
  };
  const timer = setInterval(tick, 1000);
  tick();
  return () => clearInterval(timer);
}
