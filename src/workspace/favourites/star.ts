/** The star button that adds an instrument to the favourites or removes it. */
import { saveImmediately } from '../../app/save';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import type { QuoteItem } from '../../market/types';
import { add, removeQuote } from './changes';
import { has } from './record';
import { toast } from '../../foundation/ui/toasts';

export function star(q: QuoteItem): Markup {
  const on = has(q);
  const label = on ? T('Убрать из избранного') : T('В избранное');
  return html`<button type="button" class="wl-star ${on && 'on'}" data-wstar aria-pressed="${String(on)}" aria-label="${label}" title="${label}">${on ? '★' : '☆'}</button>`;
}

export async function saveAndToast(text: string): Promise<void> {
  if (await saveImmediately()) toast(text);
}

export function toastNotAdded(): void {
  toast(T('Не удалось добавить инструмент'), 'err');
}

export function toggleFavourite(q: QuoteItem): void {
  if (removeQuote(q)) void saveAndToast(T('Убрано из избранного'));
  else if (add(null, q)) void saveImmediately(T('Добавлено в избранное'));
  else toastNotAdded();
}
