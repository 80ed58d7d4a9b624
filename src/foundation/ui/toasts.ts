import { on } from '../bus';
import { QZ } from '../qz';
import { $, createElementFromMarkup } from './elements';
import { icon } from '../pictures/icon';
import { html } from '../text/markup';
import './toasts.css';

export type ToastKind = 'ok' | 'err' | 'alert' | '';

const ICONS: Partial<Record<ToastKind, string>> = { ok: 'check', err: 'info' };

const DEFAULT_MS = 2600;

/** Short messages that the lock screen has covered. They are shown after the user unlocks the app. */
const waitingToasts = new Map<string, () => unknown>();

on('lock:open', () => {
  const all = [...waitingToasts.values()];
  waitingToasts.clear();
  for (const showAgain of all) showAgain();
});

const isLockScreenShown = (): boolean => Boolean(QZ.lock?.isLocked());

/**
 * Stores a toast until the user unlocks the app. Of several alerts only the last one is kept, because all alerts are
 * listed in their history.
 */
function queueToast(message: string, kind: ToastKind, showAgain: () => unknown): void {
  waitingToasts.set(kind === 'alert' ? kind : message, showAgain);
}

function showToast(
  message: string,
  kind: ToastKind,
  ms: number,
  onClick?: () => void,
  isRepeatedAfterUnlock = true,
): HTMLElement {
  const name = ICONS[kind];
  const text = onClick ? html`<button type="button">${message}</button>` : html`<span>${message}</span>`;
  const element = createElementFromMarkup(
    html`<div class="toast ${kind}" ${kind === 'err' && html`role="alert"`}>${name && icon(name)}${text}</div>`,
  );
  if (onClick)
    element.addEventListener('click', () => {
      element.remove();
      onClick();
    });
  $('#toast-root')?.append(element);
  const end = (): void => {
    if (isRepeatedAfterUnlock && isLockScreenShown() && element.isConnected)
      queueToast(message, kind, () => showToast(message, kind, ms, onClick));
    element.classList.add('out');
    setTimeout(() => element.remove(), 320);
  };
  const begin = (): unknown => setTimeout(end, ms);
  // The splash screen covers toasts, so their time begins when it fades.
  if ($('#splash:not(.hide)')) on('splash:end', begin);
  else begin();
  return element;
}

/**
 * Shows a short message for a few seconds, which screen readers read aloud. While the app is locked, the message waits
 * until the user unlocks it. If the user clicks the message, `onClick` is called.
 */
export function toast(message: string, kind: ToastKind = '', ms = DEFAULT_MS, onClick?: () => void): void {
  const showAgain = (): unknown => showToast(message, kind, ms || DEFAULT_MS, onClick);
  if (isLockScreenShown()) queueToast(message, kind, showAgain);
  else showAgain();
}

/**
 * Shows a message about a current state. Unlike other messages, it isn't shown again after the user unlocks the app,
 * because the state may have changed by then.
 */
export function showStatusToast(message: string, kind: ToastKind, durationMs: number): void {
  showToast(message, kind, durationMs, undefined, false);
}

let lastHint: HTMLElement | null = null;

/** Shows a message that replaces the previous hint, so that repeated clicks don't fill the screen with toasts. */
export function showHintToast(message: string): void {
  lastHint?.remove();
  lastHint = showToast(message, '', DEFAULT_MS);
}
