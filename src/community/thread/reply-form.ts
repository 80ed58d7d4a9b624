/**
 * The input field for replies in a thread. It is created once and only hidden when the user can't write, so that it
 * keeps its text and selection.
 */
import { showRequestError } from '../../account/client/show-request-error';
import { getRequestErrorCode } from '../../account/server-error';
import { server } from '../../account/server';
import { openAccountPageOrSignIn } from '../../account/sheets/sign-in';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { QZ } from '../../foundation/qz';
import { html, type Markup } from '../../foundation/text/markup';
import { delegateClicks } from '../../foundation/ui/click-delegation';
import { disableWhilePending } from '../../foundation/ui/sheets/disable-while-pending';
import {
  fetchPublishedRecordOfDraft,
  submitOnce,
  type TextSubmissionState,
  createTextSubmissionState,
} from '../kit/text-submission';
import { MAX_LENGTH } from '../rules/limits';
import type { FeedReply } from '../rules/records';
import { setHtml, createElementFromMarkup } from '../../foundation/ui/elements';

export const getReplyAccountReason = (): string => T('Чтобы отвечать, нужен аккаунт');

function renderAccountButton(attribute: string, text: string): Markup {
  return html`<button type="button" class="btn primary" data-${attribute}>${icon('user')}<span class="btn-t">${text}</span></button>`;
}

function renderReplyTarget({ author }: FeedReply): Markup {
  return html`<p class="v-to">${icon('chat')}<span class="ell stretch">${T('Ответ {a}', { a: author ?? '' })}</span>
    <button type="button" class="icon-btn sm" data-vrcancel aria-label="${T('Отмена')}">${icon('close')}</button></p>`;
}

/** The part of a reply that is sent to the server. */
export interface ReplyInput {
  text: string;
  /** The id of the reply that is answered, or null for an answer to the post. */
  replyTo: string | null;
}

export interface UnsentReply {
  text: string;
  sending: TextSubmissionState<ReplyInput>;
  /** The reply that is answered, or null for an answer to the post. */
  replyTo: FeedReply | null;
}

export class ReplyForm {
  readonly element = createElementFromMarkup(html`<div class="v-answer"></div>`);
  private readonly header = createElementFromMarkup(html`<div></div>`);
  private readonly inputRow = createElementFromMarkup(
    html`<div class="v-answer-row"><label class="in area"></label></div>`,
  );
  private readonly textarea = createElementFromMarkup<HTMLTextAreaElement>(
    html`<textarea rows="2" dir="auto" maxlength="${MAX_LENGTH.reply}" placeholder="${T('Ваш ответ…')}" aria-label="${T('Ваш ответ…')}"></textarea>`,
  );
  private readonly sendButton = createElementFromMarkup<HTMLButtonElement>(
    html`<button type="button" class="btn primary" data-vrsend aria-label="${T('Отправить')}">${icon('send')}</button>`,
  );
  private replyTo: FeedReply | null = null;
  private submission = createTextSubmissionState<ReplyInput>();
  /**
   * Whether the field had the focus when it was hidden, for example because the session ended. It gets the focus again
   * as soon as the user can write.
   */
  private shouldRefocus = false;

  constructor(
    private readonly findReply: (id: string) => FeedReply | undefined,
    private readonly sendReply: (reply: ReplyInput, draft: string) => Promise<FeedReply>,
    private readonly onPublished: (reply: FeedReply) => void,
  ) {
    this.inputRow.firstElementChild?.append(this.textarea);
    this.inputRow.append(this.sendButton);
    this.element.append(this.header, this.inputRow);
    this.element.addEventListener(
      'click',
      delegateClicks({
        vracc: () => openAccountPageOrSignIn({ reason: getReplyAccountReason(), done: () => this.drawAndFocus() }),
        vrname: () => this.askForName(),
        vrcancel: () => this.setTarget(null),
        vrsend: () => this.send(),
      }),
    );
    this.draw();
  }

  get unsentReply(): UnsentReply | null {
    return this.textarea.value.trim()
      ? { text: this.textarea.value, sending: this.submission, replyTo: this.replyTo }
      : null;
  }

  /** Shows an unsent reply in the form again, or empties the form if there is none. */
  restoreReply(unsent: UnsentReply | null): void {
    this.textarea.value = unsent?.text ?? '';
    this.submission = unsent?.sending ?? createTextSubmissionState();
    this.replyTo = unsent?.replyTo ?? null;
  }

  /**
   * If the response to the last reply was lost, asks the server whether the reply was published. If so, shows it in the
   * thread and removes its text from the field.
   */
  async recoverSentReply(): Promise<void> {
    const { submission: sending } = this;
    const { unheard: unconfirmed } = sending;
    const reply = unconfirmed && (await fetchPublishedRecordOfDraft<FeedReply>(unconfirmed.draft));
    if (!reply || this.submission !== sending || sending.unheard !== unconfirmed) return;
    this.submission = createTextSubmissionState();
    this.removeSentText(unconfirmed.typed);
    this.onPublished(reply);
  }

  /** Removes the published text from the field. Anything typed since remains as the beginning of the next reply. */
  private removeSentText({ text, replyTo }: ReplyInput): void {
    const { textarea: field } = this;
    const from = field.value.indexOf(text);
    if (from >= 0) field.setRangeText('', from, from + text.length, 'preserve');
    if (replyTo) this.clearTarget(replyTo);
  }

  draw(): void {
    const canWrite = server.signedIn() && Boolean(server.user()?.nick);
    if (canWrite) setHtml(this.header, html`${this.replyTo && renderReplyTarget(this.replyTo)}`);
    else if (server.signedIn())
      setHtml(this.header, renderAccountButton('vrname', T('Выберите имя в «Ruzer», чтобы ответить')));
    else setHtml(this.header, renderAccountButton('vracc', T('Войдите, чтобы ответить')));
    this.shouldRefocus ||= !canWrite && document.activeElement === this.textarea;
    this.inputRow.hidden = !canWrite;
    if (canWrite && this.shouldRefocus) this.focus();
  }

  /** Chooses the reply to answer by its id, or null to answer the post itself, and focuses the input field. */
  setTarget(id: string | null): void {
    this.replyTo = (id && this.findReply(id)) || null;
    this.drawAndFocus();
  }

  /**
   * Stops answering the reply with this id. Must be called when a reply was deleted, because it can't be answered any
   * more.
   */
  clearTarget(id: string): void {
    if (this.replyTo?.id === id) this.replyTo = null;
    this.draw();
  }

  private drawAndFocus(): void {
    this.draw();
    this.focus();
  }

  private focus(): void {
    this.shouldRefocus = false;
    this.textarea.focus({ preventScroll: true });
  }

  private askForName(): void {
    QZ.profile?.editSheet({
      reason: T('Чтобы отвечать, выберите имя — его увидят все'),
      done: () => this.drawAndFocus(),
    });
  }

  private async send(): Promise<void> {
    const { textarea: field, sendButton } = this;
    if (!field.value.trim() || sendButton.disabled) return;
    const input = { text: field.value, replyTo: this.replyTo?.id ?? null };
    try {
      const request = submitOnce(this.submission, input, (draft) => this.sendReply(input, draft));
      const { record: row, isEarlierText: isFormer } = await disableWhilePending(sendButton, request);
      if (!isFormer) this.removeSentText(input);
      this.onPublished(row);
    } catch (error) {
      if (getRequestErrorCode(error) === 'profile_required') this.askForName();
      else showRequestError(error, 3600);
    }
  }
}
