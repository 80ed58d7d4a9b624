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

function presses(desk: ArticleEditorView): ClickHandlers {
  const { script, here } = desk;
  const { article } = script;
  const attachment = (id: string) => article.images?.find((one) => one.id === id);

  function intoText(id: string): void {
    const found = attachment(id);
    if (found) script.insert(createAttachmentSnippet(found));
    script.tab = 'text';
  }

  async function publish(): Promise<void> {
    const sure = await askToConfirm(
      T('Опубликовать статью?'),
      T('Её увидят все в разделе «Библиотека».'),
      T('Опубликовать'),
    );
    if (sure) await desk.finish(T('Статья опубликована'), { status: 'published' });
  }

  async function revert(): Promise<void> {
    const [way, what] = getRevertTexts(article);
    if (!(await askToConfirm(way, what, way, true))) return;
    await script.revert();
    desk.draw();
  }

  return {
    librevert: () => revert().catch(showRequestError),
    libtab: (tab) => desk.change(() => (script.tab = tab === 'view' ? 'view' : 'text')),
    libmark: (key) => desk.mark(key),
    liblink: () => openLinkSheet(script.selected, (link) => desk.change(() => script.replace(link))),
    libphoto: () => desk.upload(addPictures(script, here)),
    libvideo: () => desk.upload(addVideo(script, here)),
    libcover: () => desk.upload(addPictures(script, here, true)),
    libuncover: () => desk.change(() => (article.cover = null)),
    libtotext: (id) => desk.change(() => intoText(id), T('Вставлено в текст')),
    libtocover: (id) =>
      desk.change(() => (article.cover = attachment(id)?.url ?? null), T('Обложка выбрана — сохраните статью')),
    libpin(_, toggle) {
      article.pinned = toggleSwitch(toggle);
      script.unsaved.keep();
    },
    libsave: () => desk.finish(T('Сохранено')),
    libpublish: publish,
  };
}

function begin(here: () => boolean): (host: HTMLElement) => void {
  if (!chosen.edit) return () => {};
  const script = new ArticleEditorModel(chosen.edit, here);
  const desk = new ArticleEditorView(script, here);
  const onPress = delegateClicks(presses(desk));
  const { id, status } = script.article;

  return (host) => {
    setHeaderText('title', id ? T('Статья') : T('Новая статья'));
    setHeaderText(
      'sub',
      status === 'published' ? T('Опубликована — изменения увидят сразу') : T('Черновик — видят только админы'),
    );
    host.addEventListener('input', ({ target }) => {
      script.type((target as TextInput).name, (target as TextInput).value);
      script.unsaved.keep();
    });
    host.addEventListener('click', (event) => {
      // Links in the preview don't open.
      if ((event.target as Element).closest('a')) event.preventDefault();
      desk.readCaret();
      onPress(event);
    });
    desk.readCaret();
    desk.draw(host);
  };
}

function barred(): boolean {
  if (isAdmin()) chosen.edit ??= findInterruptedArticle();
  const refused = !chosen.edit || !isAdmin();
  if (refused) returnToLibrary();
  return refused;
}

export const editorPage = createPersistentView({ renderIfBarred: barred, subject: () => chosen.edit, begin });
