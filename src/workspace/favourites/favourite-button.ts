/** The star button that adds an instrument to the favourites or removes it. */
import { saveImmediately } from '../../app/save';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import type { QuoteItem } from '../../market/types';
import { add, removeQuote } from './changes';
import { has } from './favourites-store';
import { toast } from '../../foundation/ui/toasts';

export function renderFavouriteButton(instrument: QuoteItem): Markup {
  const isActive = has(instrument);
  const label = isActive ? T('Убрать из избранного') : T('В избранное');
  return html`<button type="button" class="wl-star ${isActive && 'on'}" data-wstar aria-pressed="${String(isActive)}" aria-label="${label}" title="${label}">${isActive ? '★' : '☆'}</button>`;
}

export async function saveAndShowToast(successMessage: string): Promise<void> {
  if (await saveImmediately()) toast(successMessage);
}

export function showNotAddedToast(): void {
  toast(T('Не удалось добавить инструмент'), 'err');
}

export function toggleFavourite(instrument: QuoteItem): void {
  if (removeQuote(instrument)) void saveAndShowToast(T('Убрано из избранного'));
  else if (add(null, instrument)) void saveImmediately(T('Добавлено в избранное'));
  else showNotAddedToast();
}
