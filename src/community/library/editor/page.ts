/** The page on which an admin writes an article. What is typed goes into the manuscript at once. */
import { isAdmin } from '../../../account/client/record';
import { showRequestError } from '../../../account/client/show-request-error';
import { T } from '../../../foundation/i18n';
import { type ClickHandlers, delegateClicks } from '../../../foundation/ui/click-delegation';
import { attachmentPiece } from '../../markdown/writing';
import { header } from '../pieces';
import { visited } from '../../kit/visit';
import { chosen, turnBack } from '../navigation';
import { addPictures, addVideo } from './attachments';
import { Desk, type Field } from './desk';
import { revertWords } from './form';
import { linkSheet } from './link-sheet';
import { Manuscript } from './manuscript';
import { leftOpen } from './unsaved';
import { flip } from '../../../foundation/ui/choices';
import { askToConfirm } from '../../../foundation/ui/sheets/dialogs';

function presses(desk: Desk): ClickHandlers {
  const { script, here } = desk;
  const { article } = script;
  const attachment = (id: string) => article.images?.find((one) => one.id === id);

  function intoText(id: string): void {
    const found = attachment(id);
    if (found) script.insert(attachmentPiece(found));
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
    const [way, what] = revertWords(article);
    if (!(await askToConfirm(way, what, way, true))) return;
    await script.revert();
    desk.draw();
  }

  return {
    librevert: () => revert().catch(showRequestError),
    libtab: (tab) => desk.change(() => (script.tab = tab === 'view' ? 'view' : 'text')),
    libmark: (key) => desk.mark(key),
    liblink: () => linkSheet(script.selected, (link) => desk.change(() => script.replace(link))),
    libphoto: () => desk.upload(addPictures(script, here)),
    libvideo: () => desk.upload(addVideo(script, here)),
    libcover: () => desk.upload(addPictures(script, here, true)),
    libuncover: () => desk.change(() => (article.cover = null)),
    libtotext: (id) => desk.change(() => intoText(id), T('Вставлено в текст')),
    libtocover: (id) =>
      desk.change(() => (article.cover = attachment(id)?.url ?? null), T('Обложка выбрана — сохраните статью')),
    libpin(_, toggle) {
      article.pinned = flip(toggle);
      script.unsaved.keep();
    },
    libsave: () => desk.finish(T('Сохранено')),
    libpublish: publish,
  };
}

function begin(here: () => boolean): (host: HTMLElement) => void {
  if (!chosen.edit) return () => {};
  const script = new Manuscript(chosen.edit, here);
  const desk = new Desk(script, here);
  const onPress = delegateClicks(presses(desk));
  const { id, status } = script.article;

  return (host) => {
    header('title', id ? T('Статья') : T('Новая статья'));
    header(
      'sub',
      status === 'published' ? T('Опубликована — изменения увидят сразу') : T('Черновик — видят только админы'),
    );
    host.addEventListener('input', ({ target }) => {
      script.type((target as Field).name, (target as Field).value);
      script.unsaved.keep();
    });
    host.addEventListener('click', (event) => {
      // A link of the preview leads nowhere.
      if ((event.target as Element).closest('a')) event.preventDefault();
      desk.readCaret();
      onPress(event);
    });
    desk.readCaret();
    desk.draw(host);
  };
}

function barred(): boolean {
  if (isAdmin()) chosen.edit ??= leftOpen();
  const refused = !chosen.edit || !isAdmin();
  if (refused) turnBack();
  return refused;
}

export const editorPage = visited({ barred, subject: () => chosen.edit, begin });
