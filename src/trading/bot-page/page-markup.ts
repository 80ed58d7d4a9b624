/**
 * Markup that both tabs of the bots' page share, the notice for users who can't use the page yet, and the setting that
 * stores which tab is selected.
 */
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { renderChoiceButtons } from '../../views/markets/kit/page-markup';
import { createChoiceSetting } from '../../views/markets/kit/page-session';
import './page.css';

/**
 * The code of the tab is what gets stored, and the text next to it is the button's label.
 * `renderBotPage` draws its buttons from this same object.
 */
export const selectedBotTab = createChoiceSetting(
  'botTab',
  [
    ['cats', 'По категориям'],
    ['liq', 'Ликвидации'],
  ],
  'cats',
);

/**
 * The card that opens both tabs and the notice below. `extraContent` follows the description
 * inside the same card, and leaving it out adds nothing.
 */
export function renderBotIntro(iconName: string, title: string, text: string, extraContent?: MarkupPart): Markup {
  const head = html`<h2 class="title">${title} <span class="badge">β</span></h2>`;
  return html`<section class="card bot-intro">${icon(iconName)}<div>${head}<p>${text}</p>${extraContent}</div></section>`;
}

/**
 * Puts the buttons that switch between the bots above the content. Each tab passes its complete
 * content through here on every redraw, so the buttons are part of what is redrawn.
 */
export function renderBotPage(content: Markup): Markup {
  return html`<div class="bot-page"><div class="win page-tabs"><div class="card">${renderChoiceButtons(selectedBotTab, 'bottab')}</div></div>${content}</div>`;
}

/**
 * Uses the intro card without `renderBotPage`, so a user who sees the notice gets no buttons for
 * switching tabs.
 */
export function renderBotInDevelopmentNotice(): Markup {
  const text = T(
    'Бот держит категории портфеля у целевых долей: продаёт то, что выросло выше цели, деньги уходят в валютный фонд, и покупает то, что отстало. Сейчас это симулятор: стратегию можно проверить на исторических данных, прежде чем доверить ей деньги.',
  );
  const closed = html`<p><span class="badge warn">${icon('lock')}${T('Раздел в разработке')}</span></p><p class="bot-note">${T('Пока он открыт только команде проекта.')}</p>`;
  return html`<div class="win">${renderBotIntro('bot', T('Торговый бот'), text, closed)}</div>`;
}
