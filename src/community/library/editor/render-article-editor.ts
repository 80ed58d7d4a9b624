/** The markup of the article editor. Its text fields are empty, because `ArticleEditorView` fills them afterwards. */
import { T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import { resolvePictureUrl } from '../../markdown/urls';
import { renderMarkdown } from '../../markdown/render-markdown';
import { MARKDOWN_BUTTONS } from '../../markdown/snippets';
import type { LibraryAttachment } from '../../rules/articles';
import { MAX_LENGTH } from '../../rules/limits';
import { renderButton, renderArticleCover, renderField } from '../shared-markup';
import type { ArticleDraft } from '../navigation';
import type { ArticleEditorModel } from './article-editor-model';
import './editor.css';
import { renderSegmentedControl, renderSwitchRow } from '../../../foundation/ui/choices';

function renderCoverRow(article: ArticleDraft): Markup {
  const buttons = article.cover
    ? [renderButton('libcover', T('Заменить'), '', 'sm'), renderButton('libuncover', T('Убрать'), '', 'sm plain')]
    : renderButton('libcover', T('Выбрать'), '', 'sm');
  return html`<div class="lib-cover-row">${renderArticleCover(article.cover) ?? html`<span class="lib-cover">${icon('image')}</span>`}
    <div><b>${T('Обложка')}</b><p class="lib-hint">${T('Показывается целиком — и альбомная, и страница А4')}</p>
    <div class="lib-acts">${buttons}</div></div></div>`;
}

function renderFields(article: ArticleDraft): Markup {
  const title = html`<span class="in"><input name="title" autocomplete="off" maxlength="${MAX_LENGTH.articleTitle}"></span>`;
  const summary = html`<span class="in area"><textarea name="summary" rows="2" maxlength="${MAX_LENGTH.summary}"></textarea></span>`;
  const tags = html`<span class="in"><input name="tags" autocomplete="off"></span>`;
  const pin = T('Закрепить вверху списка');
  return html`<section class="card lib-form">${renderField(T('Заголовок'), title)}${renderField(T('Коротко о статье'), summary, T('видно в списке'))}
    ${renderField(T('Теги через запятую'), tags)}${renderCoverRow(article)}
    ${renderSwitchRow(article.pinned, 'libpin', pin)}</section>`;
}

function renderToolButton(action: string, value: string, symbol: MarkupPart, label: string): Markup {
  return html`<button type="button" data-${action}="${value}" title="${label}"><b aria-hidden="true">${symbol}</b><span>${label}</span></button>`;
}

function renderTextEditor(): Markup {
  const marks = MARKDOWN_BUTTONS.map(({ key, sign, label }) => renderToolButton('libmark', key, sign, T(label)));
  const help = T(
    'Текст статьи. Выделите слово и нажмите «Жирный» или «Ссылка»; фото и видео встанут туда, где курсор.',
  );
  return html`<div class="lib-bar">${marks}${renderToolButton('liblink', '', icon('globe'), T('Ссылка'))}
      ${renderToolButton('libphoto', '', icon('image'), T('Фото'))}${renderToolButton('libvideo', '', icon('play'), T('Видео'))}</div>
    <div class="in area"><textarea name="body" rows="16" placeholder="${help}" aria-label="${T('Текст')}"></textarea></div>
    <p class="lib-hint">${T('Абзацы — через пустую строку. Адрес сайта в тексте сам станет ссылкой, а адрес отдельной строкой — карточкой ссылки.')}</p>`;
}

function renderPreview({ body }: ArticleDraft): Markup {
  return body.trim()
    ? html`<div class="lib-body">${renderMarkdown(body)}</div>`
    : html`<p class="lib-hint">${T('Пока пусто')}</p>`;
}

function renderAttachment({ id, url, kind }: LibraryAttachment, article: ArticleDraft): Markup {
  const source = resolvePictureUrl(url);
  const isCover = url === article.cover;
  const shown =
    kind === 'video'
      ? html`<video src="${source}" muted playsinline preload="metadata"></video>${icon('play')}`
      : html`<img src="${source}" alt="" loading="lazy">`;
  const toCover = html`<button type="button" class="link" data-libtocover="${id}">${icon('image')}${isCover ? T('Обложка') : T('На обложку')}</button>`;
  return html`<div class="lib-tile ${isCover && 'active'}"><span>${source && shown}</span>
    <button type="button" class="link" data-libtotext="${id}">${icon('plus')}${T('В текст')}</button>${kind !== 'video' && toCover}</div>`;
}

function renderAttachments(article: ArticleDraft): MarkupPart {
  const { images = [] } = article;
  if (images.length === 0) return null;
  return html`<section class="card"><div class="card-head"><h2 class="title">${T('Вложения статьи')}</h2><span class="badge">${images.length}</span></div>
    <div class="lib-tiles">${images.map((attachment) => renderAttachment(attachment, article))}</div></section>`;
}

/**
 * Returns the text of the button that discards the unsaved changes of an earlier visit, and the explanation beside it.
 * The button brings back the saved text of an article, or clears an article that was never saved.
 */
export function getDiscardButtonTextAndExplanation({ id }: ArticleDraft): [buttonText: string, explanation: string] {
  return [
    id ? T('Вернуть сохранённое') : T('Очистить'),
    T('Здесь то, что вы ввели в прошлый раз, — оно ещё не сохранено.'),
  ];
}

function renderUnsavedNote(article: ArticleDraft): Markup {
  const [buttonText, explanation] = getDiscardButtonTextAndExplanation(article);
  return html`<section class="card lib-unsaved">${icon('edit')}<p>${explanation}</p><button type="button" class="btn sm" data-librevert>${buttonText}</button></section>`;
}

export function renderArticleEditor({ article, tab, unsaved }: ArticleEditorModel): Markup {
  const tabs = [
    ['text', T('Текст')],
    ['view', T('Просмотр')],
  ] as const;
  const saving =
    article.status === 'published'
      ? renderButton('libsave', T('Сохранить'), 'check')
      : [
          renderButton('libsave', T('Сохранить черновик'), 'check'),
          renderButton('libpublish', T('Опубликовать'), 'send', 'primary'),
        ];
  return html`<div class="win lib-page lib-editor">${unsaved.hasRestoredText && renderUnsavedNote(article)}${renderFields(article)}
    <section class="card lib-form"><div>${renderSegmentedControl(tabs, tab, 'libtab')}</div>${tab === 'text' ? renderTextEditor() : renderPreview(article)}</section>
    ${renderAttachments(article)}<section class="card lib-acts">${saving}</section></div>`;
}
