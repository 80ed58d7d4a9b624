/** The sheet in which users write posts, ideas and news, and articles about the coin or share of a chart. */
import { showRequestError } from '../../account/client/show-request-error';
import { getRequestErrorCode } from '../../account/server-error';
import type { Picture } from '../../account/outbox/outbox';
import { addPictures, renderEditablePictureTiles } from '../../account/outbox/pictures';
import { saveDraftPictures, loadDraftPictures } from '../../account/outbox/draft-pictures';
import { server } from '../../account/server';
import { closeSheetOnUserChange } from '../../account/sheets/close-sheet-on-user-change';
import { getErrorMessage, createUniqueId } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { html } from '../../foundation/text/markup';
import { focusUnlessTyping } from '../../foundation/ui/focus';
import { delegateClicks } from '../../foundation/ui/click-delegation';
import { disableWhilePending } from '../../foundation/ui/sheets/disable-while-pending';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { openSignInIfGuest } from '../kit/open-sign-in-if-guest';
import { submitOnce, isSameJson, createTextSubmissionState } from '../kit/text-submission';
import { MAX_POST_PICTURES } from '../rules/limits';
import type { FeedKind, FeedItem } from '../rules/records';
import { checkUnconfirmedPostOnServer, showPublishedToast, unsentPosts, type UnsentPost } from './unsent-post';
import { validatePost, getComposerLimits, type ComposerInput } from './validate-post';
import { renderComposerForm } from './render-composer-form';
import { $, setText } from '../../foundation/ui/elements';
import { toast } from '../../foundation/ui/toasts';
import { setLoadingOverlay } from '../../foundation/ui/loading-overlay';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { reconcileHtml } from '../../foundation/ui/reconcile-html';

export interface ComposeOptions {
  onPublished(item: FeedItem): void;
  /**
   * Set by the panel of posts beside the charts. `sym` is the ticker of the chart's coin or share, or an empty text if
   * the chart has none. `shot` takes a screenshot of the chart; without it, the composer offers none.
   */
  article?: { sym: string; shot: (() => Promise<Picture>) | undefined };
}

const TITLES = { news: 'Новость', community: 'Новый пост', ideas: 'Новая идея' };
const MAX_PICTURE_KB = 850;

const getAccountReason = (): string => T('Чтобы писать посты, нужен аккаунт');
const getNameReason = (): string => T('Чтобы писать в «Ruzer», выберите имя — его увидят все');

function findField({ body }: Sheet, name: keyof ComposerInput): HTMLInputElement | null {
  return $<HTMLInputElement>(`[name="${name}"]`, body);
}

interface PictureStrip {
  /** The pictures of the post. This array is updated while the user adds and removes pictures. */
  pictures: Picture[];
  /** Resolves when the pictures of the stored draft have been loaded, or at once if there is no stored draft. */
  restored: Promise<void>;
}

function createPictureStrip(
  sheet: Sheet,
  draftId: string,
  hasStoredDraft: boolean,
  takeScreenshot?: () => Promise<Picture>,
): PictureStrip {
  const pictures: Picture[] = [];
  const strip = $('[data-strip]', sheet.body);
  if (!strip) return { pictures, restored: Promise.resolve() };
  const shotButton =
    takeScreenshot && html`<button type="button" data-shot>${icon('candles')}${T('Снимок графика')}</button>`;
  const draw = (): boolean => reconcileHtml(strip, renderEditablePictureTiles(pictures, shotButton));
  const redrawAndSave = (): void => {
    draw();
    if (!sheet.closed) saveDraftPictures(draftId, pictures);
  };

  async function restorePictures(): Promise<void> {
    pictures.unshift(...(await loadDraftPictures(draftId)));
    draw();
  }

  async function addScreenshot(): Promise<void> {
    try {
      const picture = await takeScreenshot?.();
      if (picture?.data && pictures.length < MAX_POST_PICTURES) pictures.push(picture);
      redrawAndSave();
    } catch {
      if (!sheet.closed) toast(T('Не удалось сделать снимок графика'), 'err');
    }
  }

  async function choosePictures(): Promise<void> {
    const files = await store
      .openFiles('image/*', true)
      .catch((error: unknown) => toast(getErrorMessage(error), 'err'));
    if (!sheet.closed) await addPictures(pictures, files ?? [], MAX_PICTURE_KB);
    redrawAndSave();
  }

  function removePicture(place: string): void {
    pictures.splice(Number(place), 1);
    redrawAndSave();
  }

  strip.addEventListener('click', delegateClicks({ unpin: removePicture, pick: choosePictures, shot: addScreenshot }));
  draw();
  if (!hasStoredDraft && takeScreenshot) void addScreenshot();
  return { pictures, restored: hasStoredDraft ? restorePictures() : Promise.resolve() };
}

/**
 * Opens the composer. If the server hasn't confirmed the user's previous post in the same feed and about the same coin
 * or share, first asks the server whether that post was published.
 */
export function openPostComposer(feed: FeedKind, options: ComposeOptions): void {
  const userId = server.user()?.id;
  const draftKey = [userId, feed, options.article?.sym].join(' ');
  const unconfirmed = unsentPosts.get(draftKey)?.sending.unheard;
  const openIfSameUser = (): void => {
    if (server.user()?.id === userId) openComposerSheet(feed, draftKey, options);
  };
  if (unconfirmed)
    void checkUnconfirmedPostOnServer(draftKey, unconfirmed.draft, options.onPublished).then(openIfSameUser);
  else openIfSameUser();
}

function openComposerSheet(feed: FeedKind, draftKey: string, { onPublished, article }: ComposeOptions): void {
  const limits = getComposerLimits(feed, server.featuresNow());
  const unsent = unsentPosts.get(draftKey);
  const sheet = openSheet({
    title: article ? T('Новая статья') : T(TITLES[feed]),
    body: renderComposerForm(limits, article ? 10 : 6, article?.sym),
    buttons: [{ text: T('Опубликовать'), cls: 'primary', icon: 'send', onClick: (_, button) => void publish(button) }],
    onOpen: () => focusUnlessTyping(findField(sheet, feed === 'ideas' ? 'title' : 'text')),
    onClose: () => {
      saveUnsentPost();
      if (!getUnsentPost()) saveDraftPictures(draftId, []);
    },
  });
  closeSheetOnUserChange(sheet);
  const draftId = unsent?.draft ?? createUniqueId();
  const submission = unsent?.sending ?? createTextSubmissionState(draftId);
  const { pictures, restored } = createPictureStrip(sheet, draftId, unsent !== null, article?.shot);
  /** Whether the pictures of the stored draft are still being loaded. */
  let isRestoringPictures = unsent !== null;
  void restored.then(() => (isRestoringPictures = false));
  const readField = (name: keyof ComposerInput): string => findField(sheet, name)?.value ?? '';

  const readForm = (): ComposerInput => ({
    title: readField('title'),
    text: readField('text'),
    tickers: readField('tickers'),
    source: readField('source'),
    sourceName: readField('sourceName'),
  });

  /**
   * Returns the post as entered so far, or null if it has no title, text or pictures. An article about a chart's coin
   * can get a screenshot of the chart automatically, so a single picture doesn't count there.
   */
  function getUnsentPost(): UnsentPost | null {
    const input = readForm();
    const isPictured = isRestoringPictures || pictures.length > (article?.shot ? 1 : 0);
    return input.title.trim() || input.text.trim() || isPictured
      ? { typed: input, draft: draftId, sending: submission }
      : null;
  }
  const saveUnsentPost = unsentPosts.autosave(sheet.body, () => draftKey, getUnsentPost);

  async function publish(button: HTMLButtonElement): Promise<void> {
    await restored;
    const input = readForm();
    const checked = validatePost(feed, input, pictures);
    if ('problem' in checked) {
      if (checked.field) findField(sheet, checked.field)?.parentElement?.classList.add('bad');
      return toast(checked.problem, 'err', checked.field && 3200);
    }
    // The session may have ended in the meantime. The sign-in sheet then opens over the composer, which keeps its text.
    if (openSignInIfGuest(getAccountReason())) return;
    const sendPost = (name: string): Promise<FeedItem> => server.post(feed, { ...checked.body, draft: name });
    if (checked.body.images) setLoadingOverlay(true);
    try {
      const { record: row, isEarlierText: isFormer } = await disableWhilePending(
        button,
        submitOnce(submission, input, sendPost),
      ).finally(() => setLoadingOverlay(false));
      // The composer stays open if an earlier version of the text was published, or if the user changed the text while
      // it was being sent.
      if (isFormer || !isSameJson(readForm(), input)) {
        if (sheet.closed) saveUnsentPost();
        showPublishedToast(row);
      } else {
        sheet.close();
        unsentPosts.save(draftKey, null);
        saveDraftPictures(draftId, []);
        toast(T('Опубликовано'), 'ok');
      }
      onPublished(row);
    } catch (error) {
      if (getRequestErrorCode(error) === 'profile_required') QZ.profile?.editSheet({ reason: getNameReason() });
      else showRequestError(error, 3600);
    }
  }

  const updateCharacterCount = (): void =>
    setText($('[data-counted] .hint', sheet.body), `${readField('text').length} / ${limits.maxLength}`);
  sheet.body.addEventListener('input', ({ target }) => {
    (target as Element).parentElement?.classList.remove('bad');
    updateCharacterCount();
  });
  if (!unsent) return;
  for (const [name, value] of Object.entries(unsent.typed)) {
    const typedIn = findField(sheet, name as keyof ComposerInput);
    if (typedIn) typedIn.value = value;
  }
  updateCharacterCount();
}

/**
 * Calls `onReady` if the user is signed in and has a name. If only the name is missing, asks for it first. If the user
 * isn't signed in, opens the sheet to sign in and doesn't call `onReady`.
 */
export function runWhenUserHasName(onReady: () => void): void {
  if (openSignInIfGuest(getAccountReason())) return;
  if (server.user()?.nick) onReady();
  else QZ.profile?.editSheet({ reason: getNameReason(), done: onReady });
}
