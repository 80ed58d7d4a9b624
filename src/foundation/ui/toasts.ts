import { $, el } from './elements';
import { icon } from '../pictures/icon';
import { html } from '../text/markup';
import './toasts.css';

export type ToastKind = 'ok' | 'err' | 'alert' | '';

const ICONS: Partial<Record<ToastKind, string>> = { ok: 'check', err: 'info' };

const USUAL_MS = 2600;

function show(message: string, kind: ToastKind, ms: number, press?: () => void): HTMLElement {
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
  setTimeout(() => {
    element.classList.add('out');
    setTimeout(() => element.remove(), 320);
  }, ms);
  return element;
}

/** The short answer to an action; it goes by itself. With `press` it leads somewhere. Its place on the page is a live region, so it is read out. */
export function toast(message: string, kind: ToastKind = '', ms = USUAL_MS, press?: () => void): void {
  show(message, kind, ms || USUAL_MS, press);
}

let lastHint: HTMLElement | null = null;

/** A toast that takes the place of the hint before it: quick presses or a held key would else fill the screen. */
export function hint(message: string): void {
  lastHint?.remove();
  lastHint = show(message, '', USUAL_MS);
}
