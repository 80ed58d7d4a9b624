/** The star button that adds an instrument to the favourites or removes it. */
import { saveDiaryNow } from '../../app/save';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import type { QuoteItem } from '../../market/types';
import { addFavourite, removeFavouriteInstrument } from './changes';
import { isFavourite } from './favourites-store';
import { toast } from '../../foundation/ui/toasts';

export function renderFavouriteButton(instrument: QuoteItem): Markup {
  const isActive = isFavourite(instrument);
  const label = isActive ? T('Убрать из избранного') : T('В избранное');
  return html`<button type="button" class="wl-star ${isActive && 'on'}" data-wstar aria-pressed="${String(isActive)}" aria-label="${label}" title="${label}">${isActive ? '★' : '☆'}</button>`;
}

export async function saveDiaryAndShowToast(successMessage: string): Promise<void> {
  if (await saveDiaryNow()) toast(successMessage);
}

export function showFavouriteNotAddedToast(): void {
  toast(T('Не удалось добавить инструмент'), 'err');
}

export function toggleFavourite(instrument: QuoteItem): void {
  if (removeFavouriteInstrument(instrument)) void saveDiaryAndShowToast(T('Убрано из избранного'));
  else if (addFavourite(null, instrument)) void saveDiaryNow(T('Добавлено в избранное'));
  else showFavouriteNotAddedToast();
}
