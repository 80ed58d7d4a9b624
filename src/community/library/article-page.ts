/** The page of one article. Shows the cached copy at once, and the server's version when it arrives. */
import { hasServerAddress } from '../../account/client/server-addresses';
import { isAdmin } from '../../account/client/account-record';
import { showRequestError } from '../../account/client/show-request-error';
import type { ServerError } from '../../account/server-error';
import { goToPage } from '../../app/pages/navigation';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { delegateClicks } from '../../foundation/ui/click-delegation';
import { openWebPage } from '../kit/open-url';
import { openImageViewer } from '../kit/image-viewer';
import { renderMarkdown } from '../markdown/render-markdown';
import type { LibraryArticle } from '../rules/articles';
import { fetchArticle, deleteArticle, saveArticle } from './client';
import { getCachedArticle } from './offline-cache';
import {
  scheduleLibraryPageRetry,
  renderButton,
  renderArticleCover,
  setPageHeaderText,
  renderArticleMeta,
  renderServerNotConfiguredMessage,
  renderMessageCard,
  renderArticleBadges,
  renderLoadingCard,
} from './shared-markup';
import { syncCachedArticlePictures, addCachedPictureFallback } from './cached-pictures';
import { openArticleTaskSheet } from './task-sheet';
import { createViewPreservedOnRedraw } from '../kit/persistent-view';
import { libraryState, explainIfLibraryClosed, openArticleEditor, returnToLibrary } from './navigation';
import './article.css';
import { withLoadingOverlay } from '../../foundation/ui/loading-overlay';
import { toast } from '../../foundation/ui/toasts';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';
import { createElementFromMarkup } from '../../foundation/ui/elements';

/** Shows a picture of an article on the whole screen. */
export function openArticlePicture(url: string): void {
  openImageViewer([url], 0, { anyTap: true });
}

function renderAdminActions({ status }: LibraryArticle): Markup {
  const publishButton =
    status === 'published'
      ? renderButton('libstatus', T('Снять с публикации'), 'eyeOff')
      : renderButton('libstatus', T('Опубликовать'), 'send');
  return html`<section class="card lib-acts">${renderButton('libedit', T('Изменить'), 'edit')}${publishButton}
    ${renderButton('libdelete', T('Удалить'), 'trash', 'danger')}${renderButton('libtask', T('В задачи JV Control'), 'send')}</section>`;
}

function renderArticle(article: LibraryArticle): Markup {
  const lead = article.summary && html`<p class="lib-lead" dir="auto">${article.summary}</p>`;
  return html`<div class="win"><article class="card lib-article" tabindex="0">${renderArticleCover(article.cover)}${renderArticleBadges(article.status, article.tags ?? [])}
    <h1 class="title" dir="auto">${article.title}</h1>${renderArticleMeta(article)}${lead}
    <div class="lib-body">${renderMarkdown(article.body)}</div></article>${isAdmin() && renderAdminActions(article)}</div>`;
}

function renderMissingArticle(failure: ServerError | null): Markup {
  if (!hasServerAddress()) return renderServerNotConfiguredMessage();
  if (!failure) return renderLoadingCard();
  return failure.status === 404
    ? renderMessageCard(T('Статья удалена или снята с публикации'))
    : renderMessageCard(T('Нет связи с сервером. Статья откроется, когда связь будет.'), 'cloud');
}

/** Opens links in the browser and pictures in the image viewer. */
function handleContentClick(event: Event): void {
  const target = event.target as Element;
  const link = target.closest<HTMLElement>('[data-liburl]');
  if (link) {
    event.preventDefault();
    openWebPage(link.dataset['liburl']);
  } else if (target instanceof HTMLImageElement) openArticlePicture(target.src);
}

function createRenderer(isOnScreen: () => boolean): (host: HTMLElement) => void {
  const id = libraryState.cur ?? '';
  let article = getCachedArticle(id);
  let failure: ServerError | null = null;
  /** The page's element. It is created once and kept when its content is updated, so that a video keeps playing. */
  const page = createElementFromMarkup(html`<div class="lib-page"></div>`);

  function draw(): void {
    if (!isOnScreen()) return;
    reconcileHtml(page, article ? renderArticle(article) : renderMissingArticle(failure));
    setPageHeaderText('sub', article?.title ?? T('Статья'));
  }

  async function load(): Promise<void> {
    try {
      article = await fetchArticle(id);
      void syncCachedArticlePictures();
    } catch (error) {
      failure = error as ServerError;
      if (failure.status === 404) article = null;
      else scheduleLibraryPageRetry(isOnScreen, load);
    }
    draw();
  }

  async function togglePublished(): Promise<void> {
    const status = article?.status === 'published' ? 'draft' : 'published';
    article = await withLoadingOverlay(() => saveArticle(id, { status }));
    draw();
    toast(status === 'published' ? T('Статья опубликована') : T('Статья снята с публикации'), 'ok');
  }

  async function confirmAndDelete(): Promise<void> {
    const text = T('«{t}» и её картинки удалятся с сервера. Это не отменить.', { t: article?.title ?? '' });
    if (!(await askToConfirm(T('Удалить статью?'), text, T('Удалить'), true))) return;
    await withLoadingOverlay(() => deleteArticle(id));
    void syncCachedArticlePictures();
    toast(T('Статья удалена'), 'ok');
    if (isOnScreen()) goToPage('library', { dir: -1 });
  }

  const handleAdminClick = delegateClicks({
    libedit: () => openArticleEditor(article),
    libtask: () => article && openArticleTaskSheet(article),
    libstatus: () => togglePublished().catch(showRequestError),
    libdelete: () => confirmAndDelete().catch(showRequestError),
  });

  addCachedPictureFallback(page);
  page.addEventListener('click', handleContentClick);
  page.addEventListener('click', handleAdminClick);
  if (hasServerAddress()) void load();
  return (host) => {
    host.replaceChildren(page);
    draw();
  };
}

function renderIfUnavailable(host: HTMLElement): boolean {
  if (explainIfLibraryClosed(host)) return true;
  if (!libraryState.cur) returnToLibrary();
  return !libraryState.cur;
}

export const articlePage = createViewPreservedOnRedraw({
  renderIfUnavailable,
  getSubject: () => `${isAdmin()} ${libraryState.cur}`,
  createRenderer,
});
