/** The sheet with a post and its replies. Only one is open at a time. */
import { showRequestError } from '../../account/client/show-request-error';
import { getRequestErrorCode } from '../../account/server-error';
import { server } from '../../account/server';
import { T } from '../../foundation/i18n';
import { QZ } from '../../foundation/qz';
import { html, setInnerHtml } from '../../foundation/text/markup';
import { isRecord, recordOrEmpty, stringOrEmpty } from '../../foundation/type-guards';
import { type ClickHandlers, delegateClicks } from '../../foundation/ui/click-delegation';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { Drafts } from '../../foundation/drafts';
import { postHtml } from '../cards/card';
import { changeReplyCount, findPost, type PostHolder, postHolders, type Post } from '../cards/post-registry';
import { openReplyMenu } from '../cards/menu';
import { createCardClickHandlers, getPostReactionTarget } from '../cards/click-handlers';
import { needAccount } from '../kit/need-account';
import { openUrl } from '../kit/open-url';
import { type PageLoadResult, Pager } from '../kit/pager';
import { restoreSubmission } from '../kit/submission';
import { type ReactionTarget, createReactionClickHandlers } from '../reactions/react';
import type { FeedReply } from '../rules/records';
import { getReplyAccountReason, ReplyForm, type UnsentReply, type ReplyInput } from './reply-form';
import { renderRepliedTo, quoteHtml, REPLY_KEY, replyHtml } from './reply';
import './thread.css';
import { $, setText, el, $$ } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';

let openThread: Thread | null = null;

function replyOf(stored: unknown): ReplyInput {
  const { text, replyTo } = recordOrEmpty(stored);
  return { text: stringOrEmpty(text), replyTo: stringOrEmpty(replyTo) || null };
}

const unsent = new Drafts<UnsentReply>('reply', (stored) => {
  const { text, draft, sending = draft, replyTo } = recordOrEmpty(stored);
  if (typeof text !== 'string') return null;
  return {
    text,
    sending: restoreSubmission(sending, replyOf),
    replyTo: isRecord(replyTo) && typeof replyTo['id'] === 'string' ? (replyTo as unknown as FeedReply) : null,
  };
});

class Thread implements PostHolder {
  private readonly replies = new Pager<FeedReply>();
  private readonly reply = (id: string): FeedReply | undefined => this.replies.get(id);
  private readonly area = new ReplyForm(
    this.reply,
    (...written) => this.send(...written),
    // The user may have closed and reopened the thread in the meantime.
    (reply) => (openThread?.post.id === this.post.id ? openThread : this).published(reply),
  );
  private readonly heading = el(html`<h3 class="v-count" role="status">${T('Загружаю ответы…')}</h3>`);
  private readonly list = el(html`<div></div>`);
  private readonly more = el(
    html`<button type="button" class="btn sm" data-vrmore hidden>${T('Показать ещё ответы')}</button>`,
  );
  private readonly sheet: Sheet;
  private loaded = false;
  /** Whether further pages were loaded. Reloading the list would then lose the user's position. */
  private farDown = false;
  private userId = server.user()?.id;
  /** The id of the user whose text is in the reply field. It is kept when the session ends. */
  private writer = this.userId;

  constructor(private readonly post: Post) {
    const unsubscribe = QZ.on('server:account', () => this.accountChanged());
    this.sheet = openSheet({
      title: T('Обсуждение'),
      cls: 'v-thread',
      body: postHtml(post, true),
      onClose: () => {
        unsubscribe();
        postHolders.delete(this);
        openThread = null;
        saveDraft();
      },
    });
    this.area.restoreReply(unsent.get(this.place));
    const saveDraft = unsent.autosave(
      this.area.element,
      () => this.place,
      () => this.area.unsentReply,
    );
    this.sheet.body.append(this.heading, this.list, this.more);
    this.sheet.body.addEventListener('click', delegateClicks(this.presses()));
    postHolders.add(this);
    void this.reload();
  }

  private get place(): string {
    return `${this.writer} ${this.post.id}`;
  }

  find(id: string): Post | undefined {
    return id === this.post.id ? this.post : undefined;
  }

  drop(id: string): void {
    if (id === this.post.id) this.close();
  }

  close(): void {
    this.sheet.close();
  }

  private presses(): ClickHandlers {
    return {
      ...createCardClickHandlers(() => this.answer(null)),
      ...createReactionClickHandlers((key) => this.reactable(key)),
      vurl: openUrl,
      vrmore: async () => {
        this.farDown = true;
        this.show(await this.replies.more());
      },
      vrgo: (id) => this.jumpTo(id),
      vrreply: (id) => this.answer(id),
      vrmenu: (id) => {
        const reply = this.reply(id);
        if (reply)
          openReplyMenu(
            this.post,
            reply,
            () => this.answer(id),
            () => this.lose(id),
          );
      },
    };
  }

  private reactable(key: string): ReactionTarget | undefined {
    if (!key.startsWith(REPLY_KEY)) return getPostReactionTarget(key);
    const record = this.reply(key.slice(REPLY_KEY.length));
    const { feed, id } = this.post;
    return record && { record, send: (kind, on) => server.reactReply(feed, id, record.id, kind, on) };
  }

  /** The replies depend on the account: they say which replies and reactions are the user's own. */
  private accountChanged(): void {
    const before = this.userId;
    this.userId = server.user()?.id;
    if (this.userId && this.userId !== this.writer) this.changeWriter(this.userId);
    this.area.draw();
    if (this.userId && this.userId !== before) void this.reload();
  }

  private changeWriter(id: string): void {
    if (this.writer) unsent.save(this.place, this.area.unsentReply);
    this.writer = id;
    this.area.restoreReply(unsent.get(this.place));
  }

  private async reload(): Promise<void> {
    void this.area.recoverSentReply();
    const outcome = await this.replies.start((cursor) => server.comments(this.post.feed, this.post.id, cursor));
    if (outcome?.ok) {
      this.farDown = false;
      setInnerHtml(this.list, html``);
    }
    this.show(outcome);
  }

  private show(outcome: PageLoadResult<FeedReply, unknown>): void {
    if (!outcome || this.sheet.closed) return;
    if (outcome.ok) {
      this.append(outcome.added);
      // Replies may have been added or deleted since the post was loaded.
      if (this.replies.next === null) changeReplyCount(this.post.id, this.replies.size - (this.post.comments ?? 0));
    } else if (this.loaded) showRequestError(outcome.error);
    else setInnerHtml(this.heading, html`<span class="warnbox">${server.errorText(outcome.error)}</span>`);
  }

  private append(added: readonly FeedReply[]): void {
    const rows = added.map((reply) => replyHtml(reply, this.reply));
    if (!this.loaded) this.sheet.el.append(this.area.element);
    this.loaded = true;
    this.list.append(...el(html`<div>${rows}</div>`).children);
    for (const line of $$('[data-vrto]', this.list)) {
      const answered = this.reply(line.dataset['vrto'] ?? '');
      if (answered) line.replaceWith(el(quoteHtml(answered)));
    }
    setText(this.heading, this.replies.size > 0 ? T('Ответы') : T('Ответов пока нет'));
    this.more.hidden = this.replies.next === null;
    this.area.draw();
  }

  private rowOf(id: string): HTMLElement | null {
    return $(`[data-vrid="${CSS.escape(id)}"]`, this.list);
  }

  private quotesOf(id: string): HTMLElement[] {
    return $$(`[data-vrgo="${CSS.escape(id)}"]`, this.list);
  }

  private lose(id: string): void {
    this.replies.remove(id);
    this.rowOf(id)?.remove();
    const gone = html`${renderRepliedTo({ replyTo: { id, author: '' } }, this.reply)}`;
    for (const quote of this.quotesOf(id)) quote.replaceWith(el(gone));
    this.area.forget(id);
    // Reloading would change the heights of replies that aren't visible, and so move the text that the user is reading.
    if (this.farDown || this.sheet.body.scrollTop > 0) this.append([]);
    else void this.reload();
  }

  private answer(id: string | null): void {
    if (!needAccount(getReplyAccountReason())) this.area.answer(id);
  }

  private jumpTo(id: string): void {
    const row = this.rowOf(id);
    if (!row) return;
    row.scrollIntoView({ block: 'center', behavior: 'smooth' });
    row.classList.remove('lit');
    // Reading the layout ends an animation that is still running, so that it starts again.
    row.getBoundingClientRect();
    row.classList.add('lit');
  }

  private async send({ text, replyTo }: ReplyInput, draft: string): Promise<FeedReply> {
    const { feed, id } = this.post;
    return server.comment<FeedReply>(feed, id, text.trim(), replyTo, draft).catch((error: unknown) => {
      // The answered reply was deleted. The next attempt sends the text as an answer to the post.
      if (replyTo && getRequestErrorCode(error) === 'not_found') this.lose(replyTo);
      throw error;
    });
  }

  /** Also called after the sheet was closed. */
  published(reply: FeedReply): void {
    unsent.save(this.place, this.area.unsentReply);
    if (server.featuresNow()?.replyReactions) reply.reactions ??= {};
    if (this.replies.add(reply, 'last')) {
      changeReplyCount(this.post.id, 1);
      this.append([reply]);
    }
    this.rowOf(reply.id)?.scrollIntoView({ block: 'nearest' });
  }
}

/** Opens a thread. A post that is already loaded is preferred, because it may contain newer reactions. */
export function thread(given: Post): void {
  const post = findPost(given.id) ?? given;
  openThread?.close();
  openThread = new Thread(post);
}
