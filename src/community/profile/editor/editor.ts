/**
 * The sheet in which users edit their profile. Every input is stored in `edits` at once, so that it survives when the
 * sheet is drawn again.
 */
import { cancelled } from '../../../account/client/requests';
import { server } from '../../../account/server';
import { errorBox, waiting, warningBox } from '../../../account/sheets/form-parts';
import { codeProblem } from '../../../account/sheets/validation';
import { rerender } from '../../../app/pages/navigation';
import { state } from '../../../app/state';
import { T } from '../../../foundation/i18n';
import { html } from '../../../foundation/text/markup';
import { focusUnlessTyping } from '../../../foundation/ui/focus';
import { delegateClicks } from '../../../foundation/ui/click-delegation';
import type { Sheet } from '../../../foundation/ui/sheets/sheets';
import { ratingOf } from '../../rules/ranks';
import type { CodeAnswer, ProfileRecord } from '../../rules/records';
import { appealSheet } from '../appeal';
import { watchBanStatus } from '../ban-status';
import { favSheet } from '../coins/sheet';
import { depositSeen } from '../deposit';
import { redirectGuestToSignIn } from '../sign-in';
import { deleteProfileDraft, saveProfileDraft, loadProfileDraft } from './draft';
import {
  type ProfileChanges,
  changesOf,
  chooseSticker,
  type ProfileEdits,
  createProfileEdits,
  nameProblem,
  getProfileTexts,
} from './edits';
import { getStickerLockReason } from './look-picker';
import { codeHtml, type NameConfirmation, formHtml } from './markup';
import { confirmNameChange, getProfileErrorText, savedText } from './messages';
import { pickPhoto } from './photo';
import { renew } from '../../../foundation/ui/reconcile-html';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { toast } from '../../../foundation/ui/toasts';
import { withLoadingOverlay } from '../../../foundation/ui/loading-overlay';
import { haptic, $, setText } from '../../../foundation/ui/elements';

/**
 * A new or removed photo is stored by its own request and doesn't call `done`, which runs in
 * `finish` after the form was saved.
 */
export interface EditorOptions {
  /** Why the user should edit the profile. Shown at the top of the sheet. */
  reason?: string | undefined;
  /** Called after the profile was saved. */
  done?(profile: ProfileRecord): void;
}

/**
 * How long typing must pause before the draft is stored.
 */
const DRAFT_MS = 400;
const FOCUS_MS = 80;

/**
 * Input changes `edits`, and `draw` builds the sheet from `edits`, `step`, `busy` and `error`.
 * Requests go through `run`. A save ends in `finish`, or in the code step if the server asks for a
 * code; the code then goes out together with the changes held in `step`.
 */
class Editor {
  /**
   * The click handlers hold on to this object, so change its fields and never replace it.
   */
  private readonly edits: ProfileEdits & { code: string };
  private drafted: boolean;
  /**
   * Set while the code is being asked for. Its changes are the ones that get saved, not what
   * `edits` holds by then.
   */
  private step: NameConfirmation | null = null;
  private busy = false;
  /**
   * Stays true once a request has carried the deposit switch. If that request fails, the server
   * may still have applied it. Say the saved value is off, the user turns it on, the save fails
   * and they turn it off again: `edits` equals `saved`, yet the switch must be sent.
   */
  private switchSent = false;
  private error = '';
  private draftTimer: ReturnType<typeof setTimeout> | undefined;
  private countdown: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly sheet: Sheet,
    private readonly uid: string,
    private saved: ProfileRecord,
    private readonly options: EditorOptions,
  ) {
    // The draft is spread after the saved values, so its texts win. Spreading null adds nothing.
    const draft = loadProfileDraft(uid, saved);
    this.edits = { ...createProfileEdits(saved), ...draft, code: '' };
    this.drafted = draft !== null;
    // The listeners sit on the body, whose content `draw` renews, so they needn't be attached
    // again after a redraw.
    sheet.body.addEventListener('input', ({ target }) => this.typed(target as HTMLInputElement));
    sheet.body.addEventListener('click', this.presses());
    watchBanStatus(sheet, () => this.lookAtBan());
    this.draw();
    if (!saved.nick) this.focus('nick');
  }

  /**
   * Called by the button and, once the code is complete, by `typed`. The first name needs a
   * confirmation; if the user declines or the sheet has closed meanwhile, nothing is sent.
   */
  async save(): Promise<void> {
    const { edits, saved, step } = this;
    if (this.busy) return;
    const problem = step ? codeProblem(edits.code) : nameProblem(edits.nick.trim());
    if (problem) return this.tell(problem);
    if (step) return this.send({ ...step.changes, code: edits.code });
    if (saved.nick || ((await confirmNameChange(edits.nick.trim())) && !this.sheet.closed))
      await this.send(changesOf(edits, saved, this.switchSent));
  }

  private presses(): (event: MouseEvent) => void {
    const { edits } = this;
    return delegateClicks({
      appeal: appealSheet,
      // `run` reports failed uploads itself. This catch is for errors from picking the photo,
      // which happens before `run`.
      photo: () => this.changePhoto().catch((error: unknown) => this.tell(getProfileErrorText(error))),
      nophoto: () => this.run(async () => (this.saved = await server.removeAvatar<ProfileRecord>())),
      favx: (gone) => this.setCoins(edits.tickers.filter((ticker) => ticker !== gone)),
      // The coin sheet may answer after this one was closed; its choice is then ignored.
      favadd: () => favSheet(edits.tickers, (tickers) => this.sheet.closed || this.setCoins(tickers)),
      deposit: () => this.choose(() => (edits.depositShow = !edits.depositShow)),
      glow: (key) => this.choose(() => (edits.glow = key || null)),
      badge: (key) => {
        const lockReason = getStickerLockReason(key, ratingOf(this.saved));
        if (lockReason) toast(lockReason);
        else this.choose(() => chooseSticker(edits, key || null));
      },
      // Restores the name, the text and the coins. The sticker, the highlight and the deposit
      // switch keep their unsaved choice, as they aren't part of a draft.
      revert: () => {
        Object.assign(edits, getProfileTexts(this.saved));
        this.drafted = false;
        deleteProfileDraft();
        this.tell('');
      },
      // Sending the same changes again without a code makes the server ask for one anew.
      resend: () => this.leaveStep((changes) => this.send(changes)),
      back: () => this.leaveStep(() => this.tell('')),
    });
  }

  private draw(): void {
    const { sheet, saved, edits, step, error } = this;
    clearTimeout(this.countdown);
    if (sheet.closed) return;
    const body = step ? codeHtml(saved, step, this.busy) : formHtml(saved, edits, this.options.reason, this.drafted);
    renew(sheet.body, html`${body}${error && errorBox(error)}`);
    // The markup doesn't contain the values, so they are set here. A field that already matches is
    // left alone, because assigning a value can move the cursor while the user types.
    for (const name of ['nick', 'about', 'code'] as const) {
      const field = this.field(name);
      if (field && field.value !== edits[name]) field.value = edits[name];
    }
    $('.btn', sheet.foot)?.toggleAttribute('disabled', this.busy);
    setText($('.btn-t', sheet.foot), this.busy ? T('Сохраняю…') : T('Сохранить'));
    // Redraws whenever the remaining whole seconds change. With 59,300 ms left the next draw comes
    // after 300 ms, at 59,000, and then every 1,000 ms. The last one, at zero, enables the button
    // for a new code.
    const wait = (step?.resendAt ?? 0) - Date.now();
    if (wait > 0) this.countdown = setTimeout(() => this.draw(), wait % 1000 || 1000);
  }

  private field(name: string): HTMLInputElement | null {
    return $(`[data-f="${name}"]`, this.sheet.body);
  }

  private focus(name: string): void {
    setTimeout(() => focusUnlessTyping(this.field(name)), FOCUS_MS);
  }

  /**
   * Shows the error, or removes the previous one if the text is empty. Either way the sheet is
   * redrawn, which `run` relies on to update the button.
   */
  private tell(error: string): void {
    this.error = error;
    this.draw();
    $('.au-error', this.sheet.body)?.scrollIntoView({ block: 'nearest' });
  }

  private typed({ value, dataset }: HTMLInputElement): void {
    const name = dataset['f'];
    // Keeps the first six digits: "12 34-567" becomes "123456". The redraw below writes the result
    // back into the field.
    if (name === 'code') this.edits.code = value.replace(/\D/g, '').slice(0, 6);
    else if (name === 'nick' || name === 'about') this.edits[name] = value;
    this.wordsChanged();
    if (name === 'code' && !codeProblem(this.edits.code)) void this.save();
  }

  /**
   * Copies just the two ban fields, so that a photo or texts in `saved` stay as they are. A lifted
   * ban arrives as a missing `banned`, which overwrites the old one and removes its warning.
   */
  private async lookAtBan(): Promise<void> {
    if (!this.saved.banned) return;
    const { banned, appealAccepted } = await server.profile<ProfileRecord>();
    Object.assign(this.saved, { banned, appealAccepted });
    this.draw();
  }

  private setCoins(tickers: string[]): void {
    this.edits.tickers = tickers;
    this.wordsChanged();
  }

  private wordsChanged(): void {
    this.draw();
    // In the code step the texts can't change, so there is no draft to store.
    if (this.step) return;
    clearTimeout(this.draftTimer);
    // The timer isn't stopped when the sheet closes, so words typed just before that are still
    // kept.
    this.draftTimer = setTimeout(() => saveProfileDraft(this.uid, this.edits, this.saved), DRAFT_MS);
  }

  private choose(change: () => void): void {
    change();
    haptic();
    this.draw();
  }

  /**
   * The step is cleared before `then` runs, because `then` redraws and would otherwise show the
   * code step again.
   */
  private leaveStep(then: (changes: ProfileChanges) => unknown): void {
    const changes = this.step?.changes;
    this.step = null;
    this.edits.code = '';
    if (changes) then(changes);
  }

  /** Runs one request at a time. The request continues if the sheet is closed. */
  private async run(work: () => Promise<unknown>): Promise<void> {
    if (this.busy) return;
    this.busy = true;
    this.tell('');
    // Another tab may have signed in with another account, to which these changes don't belong.
    const request = server.user()?.id === this.uid ? work() : Promise.reject(cancelled());
    // Turns success into an empty text and failure into a message. The promise therefore doesn't
    // reject, and `busy` is reset in both cases.
    const error = await request.then(() => '', getProfileErrorText);
    this.busy = false;
    if (error && this.sheet.closed) toast(error, 'err');
    else this.tell(error);
  }

  private send(changes: ProfileChanges): Promise<void> {
    // Set before the request starts, since its answer may never arrive.
    this.switchSent ||= 'depositShow' in changes;
    return this.run(async () => {
      const answer = await server.saveProfile<ProfileRecord & Partial<CodeAnswer>>(changes);
      if (!answer.codeRequired) return this.finish(changes, answer);
      // `retryAfter` is in seconds: 45 allows a new letter 45,000 ms from now. `run` draws the
      // step after this function returns, and the delayed focus then finds the field.
      this.step = { changes, email: answer.email ?? '', resendAt: Date.now() + (answer.retryAfter ?? 60) * 1000 };
      this.focus('code');
    });
  }

  private finish(sent: ProfileChanges, profile: ProfileRecord): void {
    // A pending timer would store the words just saved as a draft again.
    clearTimeout(this.draftTimer);
    deleteProfileDraft();
    depositSeen(profile);
    this.sheet.close();
    // Needs the profile from before the save, so `saved` must not be replaced by the answer first.
    toast(savedText(this.saved, sent, profile), 'ok');
    if (state.view === 'voice' || state.view === 'settings') rerender();
    this.options.done?.(profile);
  }

  private async changePhoto(): Promise<void> {
    // Checked before the picker opens, as `run` would drop the chosen photo while another request
    // is active.
    const image = this.busy ? null : await pickPhoto();
    if (!image || this.sheet.closed) return;
    await this.run(async () => {
      // Replaces `saved` but not `edits`, so unsaved input survives a new photo.
      this.saved = await withLoadingOverlay(() => server.uploadAvatar<ProfileRecord>(image));
      toast(T('Фото обновлено'), 'ok');
    });
  }
}

/** Opens the editor of the user's own profile. */
export function editSheet(options: EditorOptions = {}): Sheet | undefined {
  if (redirectGuestToSignIn()) return undefined;
  // Remembered from the moment of opening; `run` compares it with the account signed in at the
  // time of each request.
  const userId = server.user()?.id ?? '';
  // Undefined until the profile has loaded, and until then the save button does nothing.
  let editor: Editor | undefined;
  const sheet = openSheet({
    title: T('Настройки профиля'),
    body: waiting(T('Загружаю профиль…')),
    buttons: [{ text: T('Сохранить'), cls: 'primary', icon: 'check', onClick: () => void editor?.save() }],
  });
  server.profile<ProfileRecord>().then(
    (saved) => {
      if (sheet.closed) return;
      depositSeen(saved);
      editor = new Editor(sheet, userId, saved, options);
    },
    (error: unknown) => renew(sheet.body, warningBox(server.errorText(error))),
  );
  return sheet;
}
