import { $, el } from './elements';
import { icon } from '../pictures/icon';
import { html } from '../text/markup';
import './toasts.css';

export type ToastKind = 'ok' | 'err' | 'alert' | '';

const ICONS: Partial<Record<ToastKind, string>> = { ok: 'check', err: 'info' };

/** The short answer to an action; it goes by itself. Its place on the page is a live region, so it is read out. */
export function toast(message: string, kind: ToastKind = '', ms = 2600): void {
  const name = ICONS[kind];
  const element = el(
    html`<div class="toast ${kind}" ${kind === 'err' && html`role="alert"`}>${name && icon(name)}<span>${message}</span></div>`,
  );
  $('#toast-root')?.append(element);
  setTimeout(() => {
    element.classList.add('out');
    setTimeout(() => element.remove(), 320);
  }, ms || 2600);
}
