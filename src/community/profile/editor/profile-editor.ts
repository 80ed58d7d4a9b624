/**
 * The sheet in which users edit their profile. Every input is stored in `edits` at once, so that it survives when the
 * sheet is drawn again.
 */
import { createSessionEndedError } from '../../../account/client/requests';
import { server } from '../../../account/server';
import { renderErrorBox, renderTextWithSpinner, renderWarningBox } from '../../../account/sheets/form-parts';
import { validateEmailCodeFormat } from '../../../account/sheets/validation';
import { redrawCurrentPage } from '../../../app/pages/navigation';
import { state } from '../../../app/state';
import { T } from '../../../foundation/i18n';
import { html } from '../../../foundation/text/markup';
import { focusUnlessTyping } from '../../../foundation/ui/focus';
import { delegateClicks } from '../../../foundation/ui/click-delegation';
import type { Sheet } from '../../../foundation/ui/sheets/sheets';
import { retryAfterReconnect } from '../../../foundation/network/retry-after-reconnect';
import { getRating } from '../../rules/ranks';
import type { CodeRequiredResponse, ProfileRecord } from '../../rules/records';
import { openAppealSheet } from '../appeal-sheet';
import { refreshBanStatusWhileSheetIsOpen } from '../ban-status';
import { openFavoriteCoinsSheet } from '../coins/favorite-coins-sheet';
import { storePublishedPortfolioValue } from '../published-deposit';
import { openProfileSignInIfGuest } from '../sign-in';
import { deleteProfileDraft, saveProfileDraft, loadProfileDraft } from './profile-draft';
import {
  type ProfileChanges,
  createProfileUpdate,
  chooseSticker,
  type ProfileEdits,
  createProfileEdits,
  getUserNameError,
  getProfileTexts,
  isNameLocked,
} from './profile-edits';
import { getStickerLockReason } from './look-picker';
import { renderNameConfirmationForm, type NameConfirmation, renderProfileForm } from './render-profile-form';
import { confirmFirstName, getProfileErrorText, getProfileSavedText } from './messages';
import { pickPhoto } from './pick-photo';
import { reconcileHtml } from '../../../foundation/ui/reconcile-html';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { toast } from '../../../foundation/ui/toasts';
import { withLoadingOverlay } from '../../../foundation/ui/loading-overlay';
import { vibrate, $, setText } from '../../../foundation/ui/elements';

export interface EditorOptions {
  /** Why the user should edit the profile. Shown at the top of the sheet. */
  reason?: string | undefined;
  /** Called after the user has saved the profile. Not called after a change of the photo, which is saved at once. */
  done?(profile: ProfileRecord): void;
}

const DRAFT_DELAY = 400;
const FOCUS_DELAY = 80;

class ProfileEditor {
  private readonly edits: ProfileEdits & { code: string };
  private hasDraft: boolean;
  private confirmation: NameConfirmation | null = null;
  /** The running request. The sheet closes once the profile is saved, so nothing can be changed until then. */
  private runningRequest: 'profile' | 'photo' | null = null;
  private wasDepositSwitchSent = false;
  private error = '';
  private draftTimer: ReturnType<typeof setTimeout> | undefined;
  private countdown: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly sheet: Sheet,
    private readonly userId: string,
    private saved: ProfileRecord,
    private readonly options: EditorOptions,
  ) {
    const draft = loadProfileDraft(userId, saved);
    this.edits = { ...createProfileEdits(saved), ...draft, code: '' };
    this.hasDraft = draft !== null;
    sheet.body.addEventListener('input', ({ target }) => this.handleInput(target as HTMLInputElement));
    const handleClick = this.createClickHandler();
    sheet.body.addEventListener('click', (event) => this.runningRequest === 'profile' || handleClick(event));
    refreshBanStatusWhileSheetIsOpen(sheet, () => this.refreshBan());
    this.draw();
    if (!saved.nick) this.focus('nick');
  }

  async save(): Promise<void> {
    const { edits, saved, confirmation: step } = this;
    if (this.runningRequest) return;
    const problem = step ? validateEmailCodeFormat(edits.code) : getUserNameError(edits.nick.trim());
    if (problem) return this.showError(problem);
    if (step) return this.send({ ...step.changes, code: edits.code });
    if (saved.nick || ((await confirmFirstName(edits.nick.trim())) && !this.sheet.closed))
      await this.send(createProfileUpdate(edits, saved, this.wasDepositSwitchSent));
  }

  private createClickHandler(): (event: MouseEvent) => void {
    const { edits } = this;
    return delegateClicks({
      appeal: openAppealSheet,
      photo: () => this.changePhoto().catch((error: unknown) => this.showError(getProfileErrorText(error))),
      nophoto: () => this.runRequest('photo', async () => (this.saved = await server.removeAvatar<ProfileRecord>())),
      favx: (gone) => this.setCoins(edits.tickers.filter((ticker) => ticker !== gone)),
      favadd: () => openFavoriteCoinsSheet(edits.tickers, (tickers) => this.sheet.closed || this.setCoins(tickers)),
      deposit: () => this.applyChoice(() => (edits.depositShow = !edits.depositShow)),
      glow: (key) => this.applyChoice(() => (edits.glow = key || null)),
      badge: (key) => {
        const lockReason = getStickerLockReason(key, getRating(this.saved));
        if (lockReason) toast(lockReason);
        else this.applyChoice(() => chooseSticker(edits, key || null));
      },
      revert: () => {
        Object.assign(edits, getProfileTexts(this.saved));
        this.hasDraft = false;
        deleteProfileDraft();
        this.showError('');
      },
      resend: () => this.leaveConfirmation((changes) => this.send(changes)),
      back: () => this.leaveConfirmation(() => this.showError('')),
    });
  }

  private draw(): void {
    const { sheet, saved, edits, confirmation: step, error, runningRequest } = this;
    const isSaving = runningRequest === 'profile';
    clearTimeout(this.countdown);
    if (sheet.closed) return;
    const body = step
      ? renderNameConfirmationForm(saved, step, isSaving)
      : renderProfileForm(saved, edits, this.options.reason, this.hasDraft);
    reconcileHtml(sheet.body, html`${body}${error && renderErrorBox(error)}`);
    for (const name of ['nick', 'about', 'code'] as const) {
      const field = this.findField(name);
      if (!field) continue;
      if (field.value !== edits[name]) field.value = edits[name];
      field.readOnly = isSaving || (name === 'nick' && isNameLocked(saved));
    }
    sheet.body.ariaBusy = isSaving ? 'true' : null;
    $('.btn', sheet.foot)?.toggleAttribute('disabled', runningRequest !== null);
    setText($('.btn-t', sheet.foot), runningRequest ? T('Сохраняю…') : T('Сохранить'));
    const wait = (step?.resendAt ?? 0) - Date.now();
    if (wait > 0) this.countdown = setTimeout(() => this.draw(), wait % 1000 || 1000);
  }

  private findField(name: string): HTMLInputElement | null {
    return $(`[data-f="${name}"]`, this.sheet.body);
  }

  private focus(name: string): void {
    setTimeout(() => focusUnlessTyping(this.findField(name)), FOCUS_DELAY);
  }

  private showError(error: string): void {
    this.error = error;
    this.draw();
    $('.au-error', this.sheet.body)?.scrollIntoView({ block: 'nearest' });
  }

  private handleInput({ value, dataset }: HTMLInputElement): void {
    const name = dataset['f'];
    if (name === 'code') this.edits.code = value.replace(/\D/g, '').slice(0, 6);
    else if (name === 'nick' || name === 'about') this.edits[name] = value;
    this.handleTextChange();
    if (name === 'code' && !validateEmailCodeFormat(this.edits.code)) void this.save();
  }

  private async refreshBan(): Promise<void> {
    if (!this.saved.banned) return;
    const { banned, appealAccepted } = await server.profile<ProfileRecord>();
    Object.assign(this.saved, { banned, appealAccepted });
    this.draw();
  }

  private setCoins(tickers: string[]): void {
    this.edits.tickers = tickers;
    this.handleTextChange();
  }

  private handleTextChange(): void {
    this.draw();
    if (this.confirmation) return;
    clearTimeout(this.draftTimer);
    this.draftTimer = setTimeout(() => saveProfileDraft(this.userId, this.edits, this.saved), DRAFT_DELAY);
  }

  private applyChoice(change: () => void): void {
    change();
    vibrate();
    this.draw();
  }

  private leaveConfirmation(then: (changes: ProfileChanges) => unknown): void {
    const changes = this.confirmation?.changes;
    this.confirmation = null;
    this.edits.code = '';
    if (changes) then(changes);
  }

  /** Sends a request, unless another one is still running. The request continues if the sheet is closed. */
  private async runRequest(request: 'profile' | 'photo', work: () => Promise<unknown>): Promise<void> {
    if (this.runningRequest) return;
    this.runningRequest = request;
    this.showError('');
    // Another tab may have signed in with another account, to which these changes don't belong.
    const response = server.user()?.id === this.userId ? work() : Promise.reject(createSessionEndedError());
    const error = await response.then(() => '', getProfileErrorText);
    this.runningRequest = null;
    if (error && this.sheet.closed) toast(error, 'err');
    else this.showError(error);
  }

  private send(changes: ProfileChanges): Promise<void> {
    this.wasDepositSwitchSent ||= 'depositShow' in changes;
    return this.runRequest('profile', async () => {
      const answer = await server.saveProfile<ProfileRecord & Partial<CodeRequiredResponse>>(changes);
      if (!answer.codeRequired) return this.handleSaved(changes, answer);
      this.confirmation = {
        changes,
        email: answer.email ?? '',
        resendAt: Date.now() + (answer.retryAfter ?? 60) * 1000,
      };
      this.focus('code');
    });
  }

  private handleSaved(sent: ProfileChanges, profile: ProfileRecord): void {
    clearTimeout(this.draftTimer);
    deleteProfileDraft();
    storePublishedPortfolioValue(profile);
    this.sheet.close();
    toast(getProfileSavedText(this.saved, sent, profile), 'ok');
    if (state.view === 'voice' || state.view === 'settings') redrawCurrentPage();
    this.options.done?.(profile);
  }

  private async changePhoto(): Promise<void> {
    const image = this.runningRequest ? null : await pickPhoto();
    if (!image || this.sheet.closed) return;
    await this.runRequest('photo', async () => {
      this.saved = await withLoadingOverlay(() => server.uploadAvatar<ProfileRecord>(image));
      toast(T('Фото обновлено'), 'ok');
    });
  }
}

/** Opens the editor of the user's own profile. A guest is asked to sign in instead, and the result is undefined. */
export function openProfileEditor(options: EditorOptions = {}): Sheet | undefined {
  if (openProfileSignInIfGuest()) return undefined;
  const userId = server.user()?.id ?? '';
  let editor: ProfileEditor | undefined;
  const sheet = openSheet({
    title: T('Настройки профиля'),
    body: renderTextWithSpinner(T('Загружаю профиль…')),
    buttons: [{ text: T('Сохранить'), cls: 'primary', icon: 'check', onClick: () => void editor?.save() }],
  });
  async function load(): Promise<void> {
    try {
      const saved = await server.profile<ProfileRecord>();
      if (sheet.closed) return;
      storePublishedPortfolioValue(saved);
      editor = new ProfileEditor(sheet, userId, saved, options);
    } catch (error) {
      reconcileHtml(sheet.body, renderWarningBox(server.errorText(error)));
      retryAfterReconnect(() => !editor && !sheet.closed, load);
    }
  }
  void load();
  return sheet;
}
