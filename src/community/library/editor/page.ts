/** The page on which an admin writes an article. Every input is passed to the editor's model at once. */
import { isAdmin } from '../../../account/client/account-record';
import { showRequestError } from '../../../account/client/show-request-error';
import { T } from '../../../foundation/i18n';
import { type ClickHandlers, delegateClicks } from '../../../foundation/ui/click-delegation';
import { createAttachmentSnippet } from '../../markdown/snippets';
import { setHeaderText } from '../pieces';
import { createPersistentView } from '../../kit/persistent-view';
import { chosen, returnToLibrary } from '../navigation';
import { addPictures, addVideo } from './attachments';
import { ArticleEditorView, type TextInput } from './editor-view';
import { getRevertTexts } from './form';
import { openLinkSheet } from './link-sheet';
import { ArticleEditorModel } from './editor-model';
import { findInterruptedArticle } from './unsaved';
import { toggleSwitch } from '../../../foundation/ui/choices';
import { askToConfirm } from '../../../foundation/ui/sheets/dialogs';

function presses(view: ArticleEditorView): ClickHandlers {
  const { script: model, here: isOnScreen } = view;
  const { article } = model;
  const attachment = (id: string) => article.images?.find((one) => one.id === id);

  function insertAttachment(id: string): void {
    const found = attachment(id);
    if (found) model.insert(createAttachmentSnippet(found));
    model.tab = 'text';
  }

  async function publish(): Promise<void> {
    const sure = await askToConfirm(
      T('Опубликовать статью?'),
      T('Её увидят все в разделе «Библиотека».'),
      T('Опубликовать'),
    );
    if (sure) await view.finish(T('Статья опубликована'), { status: 'published' });
  }

  async function revert(): Promise<void> {
    const [buttonText, explanation] = getRevertTexts(article);
    if (!(await askToConfirm(buttonText, explanation, buttonText, true))) return;
    await model.revert();
    view.draw();
  }

  return {
    librevert: () => revert().catch(showRequestError),
    libtab: (tab) => view.change(() => (model.tab = tab === 'view' ? 'view' : 'text')),
    libmark: (key) => view.mark(key),
    liblink: () => openLinkSheet(model.selected, (link) => view.change(() => model.replace(link))),
    libphoto: () => view.upload(addPictures(model, isOnScreen)),
    libvideo: () => view.upload(addVideo(model, isOnScreen)),
    libcover: () => view.upload(addPictures(model, isOnScreen, true)),
    libuncover: () => view.change(() => (article.cover = null)),
    libtotext: (id) => view.change(() => insertAttachment(id), T('Вставлено в текст')),
    libtocover: (id) =>
      view.change(() => (article.cover = attachment(id)?.url ?? null), T('Обложка выбрана — сохраните статью')),
    libpin(_, toggle) {
      article.pinned = toggleSwitch(toggle);
      model.unsaved.keep();
    },
    libsave: () => view.finish(T('Сохранено')),
    libpublish: publish,
  };
}

function begin(isOnScreen: () => boolean): (host: HTMLElement) => void {
  if (!chosen.edit) return () => {};
  const model = new ArticleEditorModel(chosen.edit, isOnScreen);
  const view = new ArticleEditorView(model, isOnScreen);
  const handleClick = delegateClicks(presses(view));
  const { id, status } = model.article;

  return (host) => {
    setHeaderText('title', id ? T('Статья') : T('Новая статья'));
    setHeaderText(
      'sub',
      status === 'published' ? T('Опубликована — изменения увидят сразу') : T('Черновик — видят только админы'),
    );
    host.addEventListener('input', ({ target }) => {
      model.type((target as TextInput).name, (target as TextInput).value);
      model.unsaved.keep();
    });
    host.addEventListener('click', (event) => {
      // Links in the preview don't open.
      if ((event.target as Element).closest('a')) event.preventDefault();
      view.readCaret();
      handleClick(event);
    });
    view.readCaret();
    view.draw(host);
  };
}

function barred(): boolean {
  if (isAdmin()) chosen.edit ??= findInterruptedArticle();
  const refused = !chosen.edit || !isAdmin();
  if (refused) returnToLibrary();
  return refused;
}

export const editorPage = createPersistentView({ renderIfBarred: barred, subject: () => chosen.edit, begin });
