import { on } from '../bus';
import { QZ } from '../qz';
import { $, el } from './elements';
import { icon } from '../pictures/icon';
import { html } from '../text/markup';
import './toasts.css';

export type ToastKind = 'ok' | 'err' | 'alert' | '';

const ICONS: Partial<Record<ToastKind, string>> = { ok: 'check', err: 'info' };

const USUAL_MS = 2600;

/** What is told while the lock covers the app, or was covered by it, waits until somebody can read it. */
const waiting = new Map<string, () => unknown>();

on('lock:open', () => {
  const all = [...waiting.values()];
  waiting.clear();
  for (const tell of all) tell();
});

const isCovered = (): boolean => Boolean(QZ.lock?.isLocked());

/** Of the alerts only the last: the others stand in their history. */
function wait(message: string, kind: ToastKind, tell: () => unknown): void {
  waiting.set(kind === 'alert' ? kind : message, tell);
}

function show(message: string, kind: ToastKind, ms: number, press?: () => void, waits = true): HTMLElement {
  const name = ICONS[kind];
  const text = press ? html`<button type="button">${message}</button>` : html`<span>${message}</span>`;
  const element = el(
    html`<div class="toast ${kind}" ${kind === 'err' && html`role="alert"`}>${name && icon(name)}${text}</div>`,
  );
  if (press)
    element.addEventListener('click', () => {
      element.remove();
      press();
    });
  $('#toast-root')?.append(element);
  const end = (): void => {
    if (waits && isCovered() && element.isConnected) wait(message, kind, () => show(message, kind, ms, press));
    element.classList.add('out');
    setTimeout(() => element.remove(), 320);
  };
  const begin = (): unknown => setTimeout(end, ms);
  // The splash lies over the toasts, once in a page's life: what is told beneath it stays until it can be read.
  if ($('#splash:not(.hide)')) on('splash:end', begin);
  else begin();
  return element;
}

/** The short answer to an action; it goes by itself. With `press` it leads somewhere. Its place on the page is a live region, so it is read out. */
export function toast(message: string, kind: ToastKind = '', ms = USUAL_MS, press?: () => void): void {
  const tell = (): unknown => show(message, kind, ms || USUAL_MS, press);
  if (isCovered()) wait(message, kind, tell);
  else tell();
}

/** Says how things stand now: it doesn't wait for a lock to open, since then they may stand otherwise. */
export function showStatusToast(message: string, kind: ToastKind, ms: number): void {
  show(message, kind, ms, undefined, false);
}

let lastHint: HTMLElement | null = null;

/** A toast that takes the place of the hint before it: quick presses or a held key would else fill the screen. */
export function hint(message: string): void {
  lastHint?.remove();
  lastHint = show(message, '', USUAL_MS);
}
