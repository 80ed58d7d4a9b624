import { renderFieldLabel } from '../../account/outbox/support-markup';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { MAX_LENGTH } from '../rules/limits';
import type { ComposerLimits } from './validate-post';

const TITLE_HINTS = { news: 'обязательно', community: 'необязательно', ideas: 'коротко, о чём идея' };
const MAX_TICKERS_LENGTH = 80;

function renderInput(name: string, caption: Markup, maxLength: number, attributes?: Markup): Markup {
  return html`<label class="field">${caption}<span class="in"><input name="${name}" maxlength="${maxLength}" autocomplete="off" ${attributes}></span></label>`;
}

function renderSourceFields(): Markup[] {
  const address = renderFieldLabel(T('Источник'), T('обязательно — ссылка на издание'));
  const outlet = renderFieldLabel(T('Название издания'), T('необязательно — иначе адрес сайта'));
  return [
    renderInput('source', address, MAX_LENGTH.source, html`type="url" placeholder="https://"`),
    renderInput('sourceName', outlet, MAX_LENGTH.sourceName, html`placeholder="BeInCrypto"`),
  ];
}

export function renderComposerForm(
  { feed, allowsPictures, maxLength }: ComposerLimits,
  rowCount: number,
  ticker = '',
): Markup {
  const prompt =
    feed === 'ideas'
      ? T('Что добавить или изменить, зачем это нужно…')
      : T('Сделка, мнение о рынке, вопрос сообществу…');
  const note =
    feed === 'news'
      ? T('Новость без источника не публикуется: под ней будет кнопка «Открыть источник».')
      : T(
          'Пост увидят все. Суммы и состав вашего портфеля сами не публикуются — только то, что вы напишете. Ссылки — не больше трёх; первый час после регистрации — без ссылок.',
        );
  const tickers = renderFieldLabel(T('Тикеры'), T('через запятую, например BTC, ETH'));
  const fields = [
    renderInput('title', renderFieldLabel(T('Заголовок'), T(TITLE_HINTS[feed])), MAX_LENGTH.title),
    html`<label class="field" data-counted>${renderFieldLabel(T('Текст'), `0 / ${maxLength}`)}<span class="in area"><textarea name="text" dir="auto" rows="${rowCount}" maxlength="${maxLength}" placeholder="${prompt}"></textarea></span></label>`,
    allowsPictures &&
      html`<div class="field">${renderFieldLabel(T('Фото и скриншоты'), T('до 4'))}<div data-strip></div></div>`,
    feed === 'community' &&
      renderInput('tickers', tickers, MAX_TICKERS_LENGTH, html`autocapitalize="characters" value="${ticker}"`),
    feed === 'news' && renderSourceFields(),
  ];
  return html`<div class="form">${fields}<p class="hint">${note}</p></div>`;
}
