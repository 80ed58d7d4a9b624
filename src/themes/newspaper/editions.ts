/**
 * The four front pages that are faintly visible behind the app's pages, one for each mood except "clouds". The style
 * sheet shows the one that the root element's attribute `data-ws` names.
 */
import { i18n, T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { createElementFromMarkup } from '../../foundation/ui/elements';
import { fitMarkedTexts } from '../../foundation/ui/fit-text';
import type { Mood } from '../mood/moods';
import { placeLayer } from '../stage/surfaces';
import './editions.css';

let built: { layer: HTMLElement; lang: string } | null = null;

/**
 * Returns an image without a source. `showFrontPage` sets the source, so the picture is loaded only when its front page
 * is first shown.
 */
const picture = (cls: string, name: string): Markup =>
  html`<img class="${cls}" data-src="img/wallst/${name}.webp" alt="">`;

function eveningEdition(mood: Mood, headline: string, deck: string): Markup {
  return html`<div class="ws-ed ${mood}"><div class="ws-room"><div class="ws-sheet"><p class="ws-rule">${T('Вечерний выпуск')}</p>
    <p class="ws-head" data-fit="40">${headline}</p><p class="ws-lead">${deck}</p></div></div></div>`;
}

function editions(): Markup {
  return html`<div class="ws-back"><div class="ws-paper"></div>
    <div class="ws-ed storm"><div class="ws-room"><div class="ws-sheet"><p class="ws-rule"><span>${T('Экстренный выпуск')}</span><span>${T('3 часа дня')}</span></p>
      <p class="ws-huge" data-fit="40">${T('Крах')}</p><p class="ws-head" data-fit="40">${T('на бирже!')}</p>
      <p class="ws-lead">${T('Паника у здания биржи: бумаги падают весь день')}</p>${picture('ws-cut', 'exch-crowd')}</div>
      <p class="ws-stamp">${T('Паника')}</p></div></div>
    ${eveningEdition('rain', T('Медведи теснят рынок'), T('Продавцы берут верх на всех площадках'))}
    ${eveningEdition('sun', T('Быки набирают силу'), T('Покупатели уверенно ведут торги'))}
    <div class="ws-ed gold"><div class="ws-rays"></div><div class="ws-room"><div class="ws-sheet"><p class="ws-rule">${T('Рынок на вершине')}</p>
      <p class="ws-gilt" data-fit="40">${T('Золотая')}</p><p class="ws-huge" data-fit="40">${T('эпоха')}</p>
      <p class="ws-lead">${T('Процветание на всех площадках')}</p>${picture('ws-cut', 'tower')}</div></div>
      ${picture('ws-streamers', 'streamers')}</div></div>`;
}

export function removeFrontPages(): void {
  built?.layer.remove();
  built = null;
}

/**
 * Adds the front pages to the app if they are missing or in another language, and loads the pictures of the mood's one.
 * With null no pictures are loaded, because only plain paper is visible.
 */
export function showFrontPage(mood: Mood | null): void {
  if (built?.lang !== i18n.wording) {
    removeFrontPages();
    built = { layer: createElementFromMarkup(editions()), lang: i18n.wording };
    placeLayer(built.layer, 'back');
    fitMarkedTexts(built.layer);
  }
  if (!mood) return;
  for (const image of built.layer.querySelectorAll<HTMLImageElement>(`.${mood} img:not([src])`))
    image.src = image.dataset['src'] ?? '';
}
