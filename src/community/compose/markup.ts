import { label } from '../../account/outbox/support-markup';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { MAX_LENGTH } from '../rules/limits';
import type { ComposerLimits } from './form';

const TITLE_HINTS = { news: 'обязательно', community: 'необязательно', ideas: 'коротко, о чём идея' };
const LONGEST_TICKERS = 80;

function line(name: string, caption: Markup, maxLength: number, attributes?: Markup): Markup {
  return html`<label class="field">${caption}<span class="in"><input name="${name}" maxlength="${maxLength}" autocomplete="off" ${attributes}></span></label>`;
}

function sourceFields(): Markup[] {
  const address = label(T('Источник'), T('обязательно — ссылка на издание'));
  const outlet = label(T('Название издания'), T('необязательно — иначе адрес сайта'));
  return [
    line('source', address, MAX_LENGTH.source, html`type="url" placeholder="https://"`),
    line('sourceName', outlet, MAX_LENGTH.sourceName, html`placeholder="BeInCrypto"`),
  ];
}

export function composerHtml(
  { feed, pictures: allowsPictures, longest: maxLength }: ComposerLimits,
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
  const tickers = label(T('Тикеры'), T('через запятую, например BTC, ETH'));
  const fields = [
    line('title', label(T('Заголовок'), T(TITLE_HINTS[feed])), MAX_LENGTH.title),
    html`<label class="field" data-counted>${label(T('Текст'), `0 / ${maxLength}`)}<span class="in area"><textarea name="text" dir="auto" rows="${rowCount}" maxlength="${maxLength}" placeholder="${prompt}"></textarea></span></label>`,
    allowsPictures && html`<div class="field">${label(T('Фото и скриншоты'), T('до 4'))}<div data-strip></div></div>`,
    feed === 'community' &&
      line('tickers', tickers, LONGEST_TICKERS, html`autocapitalize="characters" value="${ticker}"`),
    feed === 'news' && sourceFields(),
  ];
  return html`<div class="form">${fields}<p class="hint">${note}</p></div>`;
}
