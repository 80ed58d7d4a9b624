/** The menus of posts and replies: reply, delete, report. */
import { showRequestError } from '../../account/client/show-request-error';
import { getRequestErrorCode } from '../../account/server-error';
import { server } from '../../account/server';
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import { shortenText } from '../../foundation/text/shorten';
import type { SheetButton } from '../../foundation/ui/sheets/sheets';
import { openSignInIfGuest } from '../kit/open-sign-in-if-guest';
import type { FeedReply } from '../rules/records';
import { changeReplyCount, removePostEverywhere, type Post } from './post-registry';
import { openReportSheet } from './report-sheet';
import { withLoadingOverlay } from '../../foundation/ui/loading-overlay';
import { toast } from '../../foundation/ui/toasts';
import { askToConfirm } from '../../foundation/ui/sheets/dialogs';
import { openSheet } from '../../foundation/ui/sheets/sheets';

const PREVIEW_LENGTH = 160;

function createMenuEntry(text: string, icon: string, action: () => unknown, cls = ''): SheetButton {
  return {
    text,
    icon,
    cls,
    onClick(menu) {
      menu.close();
      action();
    },
  };
}

function openMenu(title: string, text: string | undefined, entries: (SheetButton | false | undefined)[]): void {
  const body = html`<p class="v-text sub" dir="auto">${shortenText(text ?? '', PREVIEW_LENGTH)}</p>`;
  // A sheet with stacked buttons shows the last button at the top.
  openSheet({ title, body, stack: true, buttons: entries.filter((one) => !!one).toReversed() });
}

async function confirmAndDelete(
  title: string,
  warning: string,
  successText: string,
  send: () => Promise<unknown>,
): Promise<boolean> {
  if (!(await askToConfirm(title, warning, T('Удалить'), true))) return false;
  try {
    await withLoadingOverlay(send);
  } catch (error) {
    // The error `not_found` means that the post or reply is already deleted: the response to an earlier request may
    // have been lost. This counts as success.
    if (getRequestErrorCode(error) !== 'not_found') {
      showRequestError(error);
      return false;
    }
  }
  toast(successText, 'ok');
  return true;
}

function createReportEntry({ feed, id }: Post, replyId: string | null, onHidden: () => void): SheetButton {
  const lead = T('Что не так с этой записью? Три жалобы от разных людей скрывают её до проверки.');
  async function send(reason: string): Promise<void> {
    const hidden = (await server.report<{ hidden?: boolean } | null>(feed, id, reason, replyId))?.hidden;
    toast(hidden ? T('Жалоба отправлена — запись скрыта до проверки') : T('Жалоба отправлена — спасибо'), 'ok', 3200);
    if (hidden) onHidden();
  }
  return createMenuEntry(T('Пожаловаться'), 'info', () => {
    if (!openSignInIfGuest(T('Чтобы пожаловаться, нужен аккаунт'))) openReportSheet(T('Пожаловаться'), lead, send);
  });
}

export function openPostMenu(post: Post, onReply: () => void): void {
  const { feed, id, mine } = post;
  async function remove(): Promise<void> {
    const send = (): Promise<unknown> => server.removePost(feed, id);
    if (await confirmAndDelete(T('Удалить пост?'), T('Пост и ответы под ним исчезнут у всех.'), T('Пост удалён'), send))
      removePostEverywhere(id);
  }
  openMenu(T('Пост от {a}', { a: post.author || 'Jovimar' }), post.text, [
    (mine || server.isAdmin()) && createMenuEntry(T('Удалить пост'), 'trash', remove, 'danger'),
    !mine && createReportEntry(post, null, () => removePostEverywhere(id)),
    !mine && createMenuEntry(T('Ответить'), 'chat', onReply),
  ]);
}

/** Opens the menu of a reply. `onRemoved` is called after the reply was deleted, or hidden because of reports. */
export function openReplyMenu(post: Post, reply: FeedReply, onReply: () => void, onRemoved: () => void): void {
  const { id, mine, author: a = '' } = reply;
  function removeReply(): void {
    changeReplyCount(post.id, -1);
    onRemoved();
  }
  const send = (): Promise<unknown> => server.removeComment(post.feed, post.id, id);
  async function remove(): Promise<void> {
    if (await confirmAndDelete(T('Удалить ответ?'), T('Ответ исчезнет у всех.'), T('Ответ удалён'), send))
      removeReply();
  }
  openMenu(T('Ответ от {a}', { a }), reply.text, [
    !mine && createMenuEntry(T('Ответить {a}', { a }), 'chat', onReply),
    (mine || server.isAdmin()) && createMenuEntry(T('Удалить ответ'), 'trash', remove, 'danger'),
    !mine && createReportEntry(post, id, removeReply),
  ]);
}
