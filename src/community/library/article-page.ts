/** One article: the copy on the device at once, the server's when it comes. */
import { enabled } from '../../account/client/addresses';
import { isAdmin } from '../../account/client/record';
import { showRequestError } from '../../account/client/show-request-error';
import type { ServerError } from '../../account/failure';
import { go } from '../../app/pages/go';
import { T } from '../../foundation/i18n';
import { html, type Markup } from '../../foundation/text/markup';
import { delegateClicks } from '../../foundation/ui/click-delegation';
import { openUrl } from '../kit/outside';
import { viewPictures } from '../kit/viewer';
import { md } from '../markdown/blocks';
import type { LibraryArticle } from '../rules/articles';
import { get, remove, save } from './client';
import { cachedArticle } from './offline-cache';
import { askAgain, button, cover, header, meta, noServer, note, topLine, waiting } from './pieces';
import { keepPictures, mendPictures } from './pictures';
import { taskSheet } from './task-sheet';
import { visited } from '../kit/visit';
import { chosen, closed, editor, turnBack } from './navigation';
import './article.css';
import { underOverlay } from '../../foundation/ui/loading';
import { toast } from '../../foundation/ui/toasts';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { renew } from '../../foundation/ui/reconcile-html';
import { el } from '../../foundation/ui/elements';

export function view(address: string): void {
  viewPictures([address], 0, { anyTap: true });
}

function adminRow({ status }: LibraryArticle): Markup {
  const turn =
    status === 'published'
      ? button('libstatus', T('Снять с публикации'), 'eyeOff')
      : button('libstatus', T('Опубликовать'), 'send');
  return html`<section class="card lib-acts">${button('libedit', T('Изменить'), 'edit')}${turn}
    ${button('libdelete', T('Удалить'), 'trash', 'danger')}${button('libtask', T('В задачи JV Control'), 'send')}</section>`;
}

function articleHtml(article: LibraryArticle): Markup {
  const lead = article.summary && html`<p class="lib-lead" dir="auto">${article.summary}</p>`;
  return html`<div class="win"><article class="card lib-article" tabindex="0">${cover(article.cover)}${topLine(article.status, article.tags ?? [])}
    <h1 class="title" dir="auto">${article.title}</h1>${meta(article)}${lead}
    <div class="lib-body">${md(article.body)}</div></article>${isAdmin() && adminRow(article)}</div>`;
}

function absent(failure: ServerError | null): Markup {
  if (!enabled()) return noServer();
  if (!failure) return waiting();
  return failure.status === 404
    ? note(T('Статья удалена или снята с публикации'))
    : note(T('Нет связи с сервером. Статья откроется, когда связь будет.'), 'cloud');
}

/** Links and pictures lead out of the page; the page itself never follows one. */
function onReaderPress(event: Event): void {
  const target = event.target as Element;
  const link = target.closest<HTMLElement>('[data-liburl]');
  if (link) {
    event.preventDefault();
    openUrl(link.dataset['liburl']);
  } else if (target instanceof HTMLImageElement) view(target.src);
}

function begin(here: () => boolean): (host: HTMLElement) => void {
  const id = chosen.cur ?? '';
  let article = cachedArticle(id);
  let failure: ServerError | null = null;
  /** It outlasts every drawing, and so does a video that plays in it. */
  const page = el(html`<div class="lib-page"></div>`);

  function draw(): void {
    if (!here()) return;
    renew(page, article ? articleHtml(article) : absent(failure));
    header('sub', article?.title ?? T('Статья'));
  }

  async function load(): Promise<void> {
    try {
      article = await get(id);
      void keepPictures();
    } catch (error) {
      failure = error as ServerError;
      if (failure.status === 404) article = null;
      else askAgain(here, load);
    }
    draw();
  }

  async function turnStatus(): Promise<void> {
    const status = article?.status === 'published' ? 'draft' : 'published';
    article = await underOverlay(() => save(id, { status }));
    draw();
    toast(status === 'published' ? T('Статья опубликована') : T('Статья снята с публикации'), 'ok');
  }

  async function askAndDelete(): Promise<void> {
    const text = T('«{t}» и её картинки удалятся с сервера. Это не отменить.', { t: article?.title ?? '' });
    if (!(await askToConfirm(T('Удалить статью?'), text, T('Удалить'), true))) return;
    await underOverlay(() => remove(id));
    void keepPictures();
    toast(T('Статья удалена'), 'ok');
    if (here()) go('library', { dir: -1 });
  }

  const onAdminPress = delegateClicks({
    libedit: () => editor(article),
    libtask: () => article && taskSheet(article),
    libstatus: () => turnStatus().catch(showRequestError),
    libdelete: () => askAndDelete().catch(showRequestError),
  });

  mendPictures(page);
  page.addEventListener('click', onReaderPress);
  page.addEventListener('click', onAdminPress);
  if (enabled()) void load();
  return (host) => {
    host.replaceChildren(page);
    draw();
  };
}

function barred(host: HTMLElement): boolean {
  if (closed(host)) return true;
  if (!chosen.cur) turnBack();
  return !chosen.cur;
}

export const articlePage = visited({ barred, subject: () => `${isAdmin()} ${chosen.cur}`, begin });
