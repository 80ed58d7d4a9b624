/** The sheet that shows a post with its replies. Only one such sheet is open at a time. */
import { showRequestError } from '../../account/client/show-request-error';
import { getRequestErrorCode } from '../../account/server-error';
import { server } from '../../account/server';
import { T } from '../../foundation/i18n';
import { on } from '../../foundation/bus';
import { html, setInnerHtml } from '../../foundation/text/markup';
import { isRecord, recordOrEmpty, stringOrEmpty } from '../../foundation/type-guards';
import { type ClickHandlers, delegateClicks } from '../../foundation/ui/click-delegation';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { DraftStorage } from '../../foundation/draft-storage';
import { renderPost } from '../cards/card';
import { changeReplyCount, findPost, type PostCollection, postCollections, type Post } from '../cards/post-registry';
import { measureCards } from '../cards/measure-cards';
import { openReplyMenu } from '../cards/menu';
import { createPostCardClickHandlers, getPostReactionTarget } from '../cards/click-handlers';
import { openSignInIfGuest } from '../kit/open-sign-in-if-guest';
import { openWebPage } from '../kit/open-url';
import { type PageLoadResult, Pager } from '../kit/pager';
import { retryAfterReconnect } from '../../foundation/network/retry-after-reconnect';
import { parseStoredTextSubmissionState } from '../kit/text-submission';
import { type ReactionTarget, createReactionClickHandlers } from '../reactions/toggle-reaction';
import type { FeedReply } from '../rules/records';
import { getReplyAccountReason, ReplyForm, type UnsentReply, type ReplyInput } from './reply-form';
import { renderParentReply, renderQuotedReply, REPLY_KEY_PREFIX, renderReply } from './render-reply';
import './thread.css';
import { $, setText, createElementFromMarkup, $$ } from '../../foundation/ui/elements';
import { openSheet } from '../../foundation/ui/sheets/sheets';

let currentThread: ThreadSheet | null = null;

function parseReplyInput(stored: unknown): ReplyInput {
  const { text, replyTo } = recordOrEmpty(stored);
  return { text: stringOrEmpty(text), replyTo: stringOrEmpty(replyTo) || null };
}

const drafts = new DraftStorage<UnsentReply>('reply', (stored) => {
  const { text, draft, sending = draft, replyTo } = recordOrEmpty(stored);
  if (typeof text !== 'string') return null;
  return {
    text,
    sending: parseStoredTextSubmissionState(sending, parseReplyInput),
    replyTo: isRecord(replyTo) && typeof replyTo['id'] === 'string' ? (replyTo as unknown as FeedReply) : null,
  };
});

class ThreadSheet implements PostCollection {
  private readonly replies = new Pager<FeedReply>();
  private readonly findReply = (id: string): FeedReply | undefined => this.replies.get(id);
  private readonly form = new ReplyForm(
    this.findReply,
    (...written) => this.send(...written),
    // If the user has closed and reopened the thread in the meantime, the reply is added to the new sheet.
    (reply) => (currentThread?.post.id === this.post.id ? currentThread : this).addPublishedReply(reply),
  );
  private readonly heading = createElementFromMarkup(
    html`<h3 class="v-count" role="status">${T('Загружаю ответы…')}</h3>`,
  );
  private readonly list = createElementFromMarkup(html`<div></div>`);
  private readonly moreButton = createElementFromMarkup(
    html`<button type="button" class="btn sm" data-vrmore hidden>${T('Показать ещё ответы')}</button>`,
  );
  private readonly sheet: Sheet;
  private isLoaded = false;
  /** Whether further pages were loaded. Reloading the list would then lose the user's position. */
  private hasLoadedMore = false;
  private userId = server.user()?.id;
  /** The id of the user whose text is in the reply field. It is kept when the session ends. */
  private writerId = this.userId;

  constructor(private readonly post: Post) {
    const unsubscribe = on('server:account', () => this.handleAccountChange());
    this.sheet = openSheet({
      title: T('Обсуждение'),
      cls: 'v-thread',
      body: renderPost(post, true),
      onClose: () => {
        unsubscribe();
        postCollections.delete(this);
        currentThread = null;
        saveDraft();
      },
    });
    this.form.restoreReply(drafts.get(this.draftKey));
    const saveDraft = drafts.autosave(
      this.form.element,
      () => this.draftKey,
      () => this.form.unsentReply,
    );
    this.sheet.body.append(this.heading, this.list, this.moreButton);
    this.sheet.body.addEventListener('click', delegateClicks(this.createClickHandlers()));
    postCollections.add(this);
    void this.reload();
  }

  private get draftKey(): string {
    return `${this.writerId} ${this.post.id}`;
  }

  find(id: string): Post | undefined {
    return id === this.post.id ? this.post : undefined;
  }

  removePost(id: string): void {
    if (id === this.post.id) this.close();
  }

  close(): void {
    this.sheet.close();
  }

  private createClickHandlers(): ClickHandlers {
    return {
      ...createPostCardClickHandlers(() => this.startReply(null)),
      ...createReactionClickHandlers((key) => this.findReactionTarget(key)),
      vurl: openWebPage,
      vrmore: async () => {
        this.hasLoadedMore = true;
        this.showResult(await this.replies.loadNextPage());
      },
      vrgo: (id) => this.jumpTo(id),
      vrreply: (id) => this.startReply(id),
      vrmenu: (id) => {
        const reply = this.findReply(id);
        if (reply)
          openReplyMenu(
            this.post,
            reply,
            () => this.startReply(id),
            () => this.removeReply(id),
          );
      },
    };
  }

  private findReactionTarget(key: string): ReactionTarget | undefined {
    if (!key.startsWith(REPLY_KEY_PREFIX)) return getPostReactionTarget(key);
    const record = this.findReply(key.slice(REPLY_KEY_PREFIX.length));
    const { feed, id } = this.post;
    return record && { record, send: (kind, isAdded) => server.reactReply(feed, id, record.id, kind, isAdded) };
  }

  /**
   * After a sign-in, shows the user's own draft and loads the replies again, because the server marks the user's own
   * replies and reactions. When the session ends, the text stays in the field.
   */
  private handleAccountChange(): void {
    const before = this.userId;
    this.userId = server.user()?.id;
    if (this.userId && this.userId !== this.writerId) this.changeWriter(this.userId);
    this.form.draw();
    if (this.userId && this.userId !== before) void this.reload();
  }

  private changeWriter(id: string): void {
    if (this.writerId) drafts.save(this.draftKey, this.form.unsentReply);
    this.writerId = id;
    this.form.restoreReply(drafts.get(this.draftKey));
  }

  private async reload(): Promise<void> {
    void this.form.recoverSentReply();
    const outcome = await this.replies.loadFirstPage((cursor) => server.comments(this.post.feed, this.post.id, cursor));
    if (outcome?.ok) {
      this.hasLoadedMore = false;
      setInnerHtml(this.list, html``);
    }
    this.showResult(outcome);
  }

  private showResult(outcome: PageLoadResult<FeedReply, unknown>): void {
    if (!outcome || this.sheet.closed) return;
    if (outcome.ok) {
      this.append(outcome.added);
      // Once all replies are loaded, the post's number of replies is corrected, because replies may have been added or
      // deleted since the post was loaded.
      if (this.replies.next === null) changeReplyCount(this.post.id, this.replies.size - (this.post.comments ?? 0));
    } else if (this.isLoaded) showRequestError(outcome.error);
    else {
      setInnerHtml(this.heading, html`<span class="warnbox">${server.errorText(outcome.error)}</span>`);
      retryAfterReconnect(
        () => !this.isLoaded && !this.sheet.closed,
        () => this.reload(),
      );
    }
  }

  private append(added: readonly FeedReply[]): void {
    const rows = added.map((reply) => renderReply(reply, this.findReply));
    if (!this.isLoaded) this.sheet.el.append(this.form.element);
    this.isLoaded = true;
    this.list.append(...createElementFromMarkup(html`<div>${rows}</div>`).children);
    if (added.length > 0) measureCards(this.list);
    for (const line of $$('[data-vrto]', this.list)) {
      const answered = this.findReply(line.dataset['vrto'] ?? '');
      if (answered) line.replaceWith(createElementFromMarkup(renderQuotedReply(answered)));
    }
    setText(this.heading, this.replies.size > 0 ? T('Ответы') : T('Ответов пока нет'));
    this.moreButton.hidden = this.replies.next === null;
    this.form.draw();
  }

  private findRow(id: string): HTMLElement | null {
    return $(`[data-vrid="${CSS.escape(id)}"]`, this.list);
  }

  private findQuotes(id: string): HTMLElement[] {
    return $$(`[data-vrgo="${CSS.escape(id)}"]`, this.list);
  }

  private removeReply(id: string): void {
    this.replies.remove(id);
    this.findRow(id)?.remove();
    const gone = html`${renderParentReply({ replyTo: { id, author: '' } }, this.findReply)}`;
    for (const quote of this.findQuotes(id)) quote.replaceWith(createElementFromMarkup(gone));
    this.form.clearTarget(id);
    // The list isn't reloaded if the user has scrolled or loaded more replies. Reloading would change the heights of
    // replies that aren't visible, and so move the text that the user is reading.
    if (this.hasLoadedMore || this.sheet.body.scrollTop > 0) this.append([]);
    else void this.reload();
  }

  private startReply(id: string | null): void {
    if (!openSignInIfGuest(getReplyAccountReason())) this.form.setTarget(id);
  }

  private jumpTo(id: string): void {
    const row = this.findRow(id);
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
      // The code `not_found` means that the answered reply was deleted. The next attempt sends the text as an answer to
      // the post.
      if (replyTo && getRequestErrorCode(error) === 'not_found') this.removeReply(replyTo);
      throw error;
    });
  }

  /** Adds a published reply to the list. Also called when the response arrives after the sheet was closed. */
  addPublishedReply(reply: FeedReply): void {
    drafts.save(this.draftKey, this.form.unsentReply);
    if (server.featuresNow()?.replyReactions) reply.reactions ??= {};
    if (this.replies.add(reply, 'last')) {
      changeReplyCount(this.post.id, 1);
      this.append([reply]);
    }
    this.findRow(reply.id)?.scrollIntoView({ block: 'nearest' });
  }
}

/**
 * Opens the sheet with a post and its replies. If the post is already loaded, the loaded object is used, because it may
 * contain newer reactions.
 */
export function openThreadSheet(requestedPost: Post): void {
  const post = findPost(requestedPost.id) ?? requestedPost;
  currentThread?.close();
  currentThread = new ThreadSheet(post);
}
