/** The page on which an admin writes an article. Every input is passed to the editor's model at once. */
import { isAdmin } from '../../../account/client/account-record';
import { showRequestError } from '../../../account/client/show-request-error';
import { T } from '../../../foundation/i18n';
import { type ClickHandlers, delegateClicks } from '../../../foundation/ui/click-delegation';
import { createAttachmentSnippet } from '../../markdown/snippets';
import { setPageHeaderText } from '../shared-markup';
import { createViewPreservedOnRedraw } from '../../kit/persistent-view';
import { libraryState, returnToLibrary } from '../navigation';
import { uploadPicturesAndGetSuccessText, uploadVideoAndGetSuccessText } from './attachments';
import { ArticleEditorView, type TextInput } from './article-editor-view';
import { getDiscardButtonTextAndExplanation } from './render-article-editor';
import { openLinkSheet } from './link-sheet';
import { ArticleEditorModel } from './article-editor-model';
import { findSavedArticleEditedBeforeReload } from './unsaved-article-store';
import { toggleSwitch } from '../../../foundation/ui/choices';
import { askToConfirm } from '../../../foundation/ui/sheets/dialogs';

function createClickHandlers(view: ArticleEditorView): ClickHandlers {
  const { model, isOnScreen } = view;
  const { article } = model;
  const attachment = (id: string) => article.images?.find((one) => one.id === id);

  function insertAttachment(id: string): void {
    const found = attachment(id);
    if (found) model.insertAtCaret(createAttachmentSnippet(found));
    model.tab = 'text';
  }

  async function publish(): Promise<void> {
    const sure = await askToConfirm(
      T('Опубликовать статью?'),
      T('Её увидят все в разделе «Библиотека».'),
      T('Опубликовать'),
    );
    if (sure) await view.saveAndLeave(T('Статья опубликована'), { status: 'published' });
  }

  async function revert(): Promise<void> {
    const [buttonText, explanation] = getDiscardButtonTextAndExplanation(article);
    if (!(await askToConfirm(buttonText, explanation, buttonText, true))) return;
    await model.revert();
    view.draw();
  }

  return {
    librevert: () => revert().catch(showRequestError),
    libtab: (tab) => view.change(() => (model.tab = tab === 'view' ? 'view' : 'text')),
    libmark: (key) => view.insertMark(key),
    liblink: () => openLinkSheet(model.selectedText, (link) => view.change(() => model.replaceSelection(link))),
    libphoto: () => view.upload(uploadPicturesAndGetSuccessText(model, isOnScreen)),
    libvideo: () => view.upload(uploadVideoAndGetSuccessText(model, isOnScreen)),
    libcover: () => view.upload(uploadPicturesAndGetSuccessText(model, isOnScreen, true)),
    libuncover: () => view.change(() => (article.cover = null)),
    libtotext: (id) => view.change(() => insertAttachment(id), T('Вставлено в текст')),
    libtocover: (id) =>
      view.change(() => (article.cover = attachment(id)?.url ?? null), T('Обложка выбрана — сохраните статью')),
    libpin(_, toggle) {
      article.pinned = toggleSwitch(toggle);
      model.unsaved.save();
    },
    libsave: () => view.saveAndLeave(T('Сохранено')),
    libpublish: publish,
  };
}

function createRenderer(isOnScreen: () => boolean): (host: HTMLElement) => void {
  if (!libraryState.edit) return () => {};
  const model = new ArticleEditorModel(libraryState.edit, isOnScreen);
  const view = new ArticleEditorView(model, isOnScreen);
  const handleClick = delegateClicks(createClickHandlers(view));
  const { id, status } = model.article;

  return (host) => {
    setPageHeaderText('title', id ? T('Статья') : T('Новая статья'));
    setPageHeaderText(
      'sub',
      status === 'published' ? T('Опубликована — изменения увидят сразу') : T('Черновик — видят только админы'),
    );
    host.addEventListener('input', ({ target }) => {
      model.updateField((target as TextInput).name, (target as TextInput).value);
      model.unsaved.save();
    });
    host.addEventListener('click', (event) => {
      // Links in the preview don't open, because this would leave the editor.
      if ((event.target as Element).closest('a')) event.preventDefault();
      view.readCaret();
      handleClick(event);
    });
    view.readCaret();
    view.draw(host);
  };
}

function redirectIfUnavailable(): boolean {
  if (isAdmin()) libraryState.edit ??= findSavedArticleEditedBeforeReload();
  const refused = !libraryState.edit || !isAdmin();
  if (refused) returnToLibrary();
  return refused;
}

export const editorPage = createViewPreservedOnRedraw({
  renderIfUnavailable: redirectIfUnavailable,
  getSubject: () => libraryState.edit,
  createRenderer,
});
