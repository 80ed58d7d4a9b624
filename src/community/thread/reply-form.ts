/**
 * The input field for replies in a thread. It is created once and only hidden when the user can't write, so that it
 * keeps its text and selection.
 */
import { showRequestError } from '../../account/client/show-request-error';
import { getRequestErrorCode } from '../../account/server-error';
import { server } from '../../account/server';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { QZ } from '../../foundation/qz';
import { html, type Markup } from '../../foundation/text/markup';
import { delegateClicks } from '../../foundation/ui/click-delegation';
import { disableWhilePending } from '../../foundation/ui/sheets/disable-while-pending';
import { fetchSubmittedRecord, submitOnce, type Submission, createSubmission } from '../kit/submission';
import { MAX_LENGTH } from '../rules/limits';
import type { FeedReply } from '../rules/records';
import { setHtml, el } from '../../foundation/ui/elements';

export const getReplyAccountReason = (): string => T('Чтобы отвечать, нужен аккаунт');

function gate(attribute: string, text: string): Markup {
  return html`<button type="button" class="btn primary" data-${attribute}>${icon('user')}<span class="btn-t">${text}</span></button>`;
}

function targetLine({ author }: FeedReply): Markup {
  return html`<p class="v-to">${icon('chat')}<span class="ell stretch">${T('Ответ {a}', { a: author ?? '' })}</span>
    <button type="button" class="icon-btn sm" data-vrcancel aria-label="${T('Отмена')}">${icon('close')}</button></p>`;
}

/** The part of a reply that is sent to the server. */
export interface ReplyInput {
  text: string;
  /** The id of the reply that is answered, or null for an answer to the post. */
  replyTo: string | null;
}

/** A reply that was begun but not published. */
export interface UnsentReply {
  text: string;
  sending: Submission<ReplyInput>;
  /** Null for an answer to the post. */
  replyTo: FeedReply | null;
}

export class ReplyForm {
  readonly element = el(html`<div class="v-answer"></div>`);
  private readonly above = el(html`<div></div>`);
  private readonly row = el(html`<div class="v-answer-row"><label class="in area"></label></div>`);
  private readonly field = el<HTMLTextAreaElement>(
    html`<textarea rows="2" dir="auto" maxlength="${MAX_LENGTH.reply}" placeholder="${T('Ваш ответ…')}" aria-label="${T('Ваш ответ…')}"></textarea>`,
  );
  private readonly sendButton = el<HTMLButtonElement>(
    html`<button type="button" class="btn primary" data-vrsend aria-label="${T('Отправить')}">${icon('send')}</button>`,
  );
  private replyTo: FeedReply | null = null;
  private sending = createSubmission<ReplyInput>();
  /** Whether the field had the focus when the user was signed out. */
  private interrupted = false;

  constructor(
    private readonly find: (id: string) => FeedReply | undefined,
    private readonly post: (reply: ReplyInput, draft: string) => Promise<FeedReply>,
    /** Called after the reply was published. */
    private readonly published: (reply: FeedReply) => void,
  ) {
    this.row.firstElementChild?.append(this.field);
    this.row.append(this.sendButton);
    this.element.append(this.above, this.row);
    this.element.addEventListener(
      'click',
      delegateClicks({
        vracc: () => QZ.forms?.accountSheet?.({ reason: getReplyAccountReason(), done: () => this.resume() }),
        vrname: () => this.chooseName(),
        vrcancel: () => this.answer(null),
        vrsend: () => this.send(),
      }),
    );
    this.draw();
  }

  get unsentReply(): UnsentReply | null {
    return this.field.value.trim() ? { text: this.field.value, sending: this.sending, replyTo: this.replyTo } : null;
  }

  /** Null if there is no draft. */
  restoreReply(unsent: UnsentReply | null): void {
    this.field.value = unsent?.text ?? '';
    this.sending = unsent?.sending ?? createSubmission();
    this.replyTo = unsent?.replyTo ?? null;
  }

  /** Asks the server whether the last reply, whose response was lost, was published. */
  async recoverSentReply(): Promise<void> {
    const { sending } = this;
    const { unheard: unconfirmed } = sending;
    const reply = unconfirmed && (await fetchSubmittedRecord<FeedReply>(unconfirmed.draft));
    if (!reply || this.sending !== sending || sending.unheard !== unconfirmed) return;
    this.sending = createSubmission();
    this.takeOut(unconfirmed.typed);
    this.published(reply);
  }

  /** Removes the published text from the field. Anything typed since remains as the beginning of the next reply. */
  private takeOut({ text, replyTo }: ReplyInput): void {
    const { field } = this;
    const from = field.value.indexOf(text);
    if (from >= 0) field.setRangeText('', from, from + text.length, 'preserve');
    if (replyTo) this.forget(replyTo);
  }

  draw(): void {
    const canWrite = server.signedIn() && Boolean(server.user()?.nick);
    if (canWrite) setHtml(this.above, html`${this.replyTo && targetLine(this.replyTo)}`);
    else if (server.signedIn()) setHtml(this.above, gate('vrname', T('Выберите имя в «Ruzer», чтобы ответить')));
    else setHtml(this.above, gate('vracc', T('Войдите, чтобы ответить')));
    this.interrupted ||= !canWrite && document.activeElement === this.field;
    this.row.hidden = !canWrite;
    if (canWrite && this.interrupted) this.focus();
  }

  /** Null for an answer to the post. */
  answer(id: string | null): void {
    this.replyTo = (id && this.find(id)) || null;
    this.resume();
  }

  /** Called when a reply was deleted, because it can't be answered any more. */
  forget(id: string): void {
    if (this.replyTo?.id === id) this.replyTo = null;
    this.draw();
  }

  private resume(): void {
    this.draw();
    this.focus();
  }

  private focus(): void {
    this.interrupted = false;
    this.field.focus({ preventScroll: true });
  }

  private chooseName(): void {
    QZ.profile?.editSheet({ reason: T('Чтобы отвечать, выберите имя — его увидят все'), done: () => this.resume() });
  }

  private async send(): Promise<void> {
    const { field, sendButton } = this;
    if (!field.value.trim() || sendButton.disabled) return;
    const input = { text: field.value, replyTo: this.replyTo?.id ?? null };
    try {
      const request = submitOnce(this.sending, input, (draft) => this.post(input, draft));
      const { row, isFormer } = await disableWhilePending(sendButton, request);
      if (!isFormer) this.takeOut(input);
      this.published(row);
    } catch (error) {
      if (getRequestErrorCode(error) === 'profile_required') this.chooseName();
      else showRequestError(error, 3600);
    }
  }
}
