/** The sheet in which users write posts, ideas, news and articles about a coin. */
import { showRequestError } from '../../account/client/show-request-error';
import { getRequestErrorCode } from '../../account/server-error';
import type { Picture } from '../../account/outbox/outbox';
import { addPictures, pictureTiles } from '../../account/outbox/pictures';
import { saveDraftPictures, loadDraftPictures } from '../../account/outbox/draft-pictures';
import { server } from '../../account/server';
import { closeOnUserChange } from '../../account/sheets/close-on-user-change';
import { errorMessage, uid } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { QZ } from '../../foundation/qz';
import { store } from '../../foundation/store';
import { html } from '../../foundation/text/markup';
import { focusUnlessTyping } from '../../foundation/ui/focus';
import { delegateClicks } from '../../foundation/ui/click-delegation';
import { disableWhilePending } from '../../foundation/ui/sheets/disable-while-pending';
import type { Sheet } from '../../foundation/ui/sheets/sheets';
import { needAccount } from '../kit/need-account';
import { submitOnce, isSameJson, createSubmission } from '../kit/submission';
import { MAX_POST_PICTURES } from '../rules/limits';
import type { FeedKind, FeedItem } from '../rules/records';
import { recoverPublishedPost, showPublishedToast, unsentPosts, type UnsentPost } from './unsent-post';
import { check, getComposerLimits, type ComposerInput } from './form';
import { composerHtml } from './markup';
import { $, setText } from '../../foundation/ui/elements';
import { toast } from '../../foundation/ui/toasts';
import { loading } from '../../foundation/ui/loading-overlay';
import { openSheet } from '../../foundation/ui/sheets/sheets';
import { renew } from '../../foundation/ui/reconcile-html';

export interface ComposeOptions {
  published(item: FeedItem): void;
  /**
   * Set for an article about the coin of a chart: `sym` is the coin's ticker, and `shot` takes a screenshot of the
   * chart.
   */
  article?: { sym: string; shot: (() => Promise<Picture>) | undefined };
}

const TITLES = { news: 'Новость', community: 'Новый пост', ideas: 'Новая идея' };
const LARGEST_KB = 850;

const accountReason = (): string => T('Чтобы писать посты, нужен аккаунт');
const nameReason = (): string => T('Чтобы писать в «Ruzer», выберите имя — его увидят все');

function field({ body }: Sheet, name: keyof ComposerInput): HTMLInputElement | null {
  return $<HTMLInputElement>(`[name="${name}"]`, body);
}

interface Strip {
  /** In the order in which the user added them. */
  pictures: Picture[];
  /** Resolves when the pictures of the stored draft have been loaded. */
  ready: Promise<void>;
}

function pictureStrip(sheet: Sheet, draft: string, isBegun: boolean, shot?: () => Promise<Picture>): Strip {
  const pictures: Picture[] = [];
  const strip = $('[data-strip]', sheet.body);
  if (!strip) return { pictures, ready: Promise.resolve() };
  const shotButton = shot && html`<button type="button" data-shot>${icon('candles')}${T('Снимок графика')}</button>`;
  const draw = (): boolean => renew(strip, pictureTiles(pictures, shotButton));
  const changed = (): void => {
    draw();
    if (!sheet.closed) saveDraftPictures(draft, pictures);
  };

  async function takeUp(): Promise<void> {
    pictures.unshift(...(await loadDraftPictures(draft)));
    draw();
  }

  async function takeShot(): Promise<void> {
    try {
      const picture = await shot?.();
      if (picture?.data && pictures.length < MAX_POST_PICTURES) pictures.push(picture);
      changed();
    } catch {
      if (!sheet.closed) toast(T('Не удалось сделать снимок графика'), 'err');
    }
  }

  async function pick(): Promise<void> {
    const files = await store.openFiles('image/*', true).catch((error: unknown) => toast(errorMessage(error), 'err'));
    if (!sheet.closed) await addPictures(pictures, files ?? [], LARGEST_KB);
    changed();
  }

  function unpin(place: string): void {
    pictures.splice(Number(place), 1);
    changed();
  }

  strip.addEventListener('click', delegateClicks({ unpin, pick, shot: takeShot }));
  draw();
  if (!isBegun && shot) void takeShot();
  return { pictures, ready: isBegun ? takeUp() : Promise.resolve() };
}

/**
 * Opens the composer. If the result of the last post isn't known, asks the server first whether that post was
 * published.
 */
export function compose(feed: FeedKind, options: ComposeOptions): void {
  const writer = server.user()?.id;
  const place = [writer, feed, options.article?.sym].join(' ');
  const unheard = unsentPosts.get(place)?.sending.unheard;
  const open = (): void => {
    if (server.user()?.id === writer) openComposer(feed, place, options);
  };
  if (unheard) void recoverPublishedPost(place, unheard.draft, options.published).then(open);
  else open();
}

function openComposer(feed: FeedKind, place: string, { published, article }: ComposeOptions): void {
  const form = getComposerLimits(feed, server.featuresNow());
  const before = unsentPosts.get(place);
  const sheet = openSheet({
    title: article ? T('Новая статья') : T(TITLES[feed]),
    body: composerHtml(form, article ? 10 : 6, article?.sym),
    buttons: [{ text: T('Опубликовать'), cls: 'primary', icon: 'send', onClick: (_, button) => void publish(button) }],
    onOpen: () => focusUnlessTyping(field(sheet, feed === 'ideas' ? 'title' : 'text')),
    onClose: () => {
      keep();
      if (!written()) saveDraftPictures(draft, []);
    },
  });
  closeOnUserChange(sheet);
  const draft = before?.draft ?? uid();
  const sending = before?.sending ?? createSubmission(draft);
  const { pictures, ready } = pictureStrip(sheet, draft, before !== null, article?.shot);
  /** While this is true, the stored draft may have pictures that aren't loaded yet. */
  let awaited = before !== null;
  void ready.then(() => (awaited = false));
  const read = (name: keyof ComposerInput): string => field(sheet, name)?.value ?? '';

  const allTyped = (): ComposerInput => ({
    title: read('title'),
    text: read('text'),
    tickers: read('tickers'),
    source: read('source'),
    sourceName: read('sourceName'),
  });

  /** Null if there is nothing to store. The screenshot that an article begins with doesn't count as input. */
  function written(): UnsentPost | null {
    const typed = allTyped();
    const isPictured = awaited || pictures.length > (article?.shot ? 1 : 0);
    return typed.title.trim() || typed.text.trim() || isPictured ? { typed, draft, sending } : null;
  }
  const keep = unsentPosts.autosave(sheet.body, () => place, written);

  async function publish(button: HTMLButtonElement): Promise<void> {
    await ready;
    const typed = allTyped();
    const checked = check(feed, typed, pictures);
    if ('problem' in checked) {
      if (checked.field) field(sheet, checked.field)?.parentElement?.classList.add('bad');
      return toast(checked.problem, 'err', checked.field && 3200);
    }
    // The session may have ended in the meantime. The sign-in sheet then opens over the composer, which keeps its text.
    if (needAccount(accountReason())) return;
    const post = (name: string): Promise<FeedItem> => server.post(feed, { ...checked.body, draft: name });
    if (checked.body.images) loading(true);
    try {
      const { row, isFormer } = await disableWhilePending(button, submitOnce(sending, typed, post)).finally(() =>
        loading(false),
      );
      // If the user changed the text while it was being sent, the composer stays open with the new text.
      if (isFormer || !isSameJson(allTyped(), typed)) {
        if (sheet.closed) keep();
        showPublishedToast(row);
      } else {
        sheet.close();
        unsentPosts.save(place, null);
        saveDraftPictures(draft, []);
        toast(T('Опубликовано'), 'ok');
      }
      published(row);
    } catch (error) {
      if (getRequestErrorCode(error) === 'profile_required') QZ.profile?.editSheet({ reason: nameReason() });
      else showRequestError(error, 3600);
    }
  }

  const count = (): void => setText($('[data-counted] .hint', sheet.body), `${read('text').length} / ${form.longest}`);
  sheet.body.addEventListener('input', ({ target }) => {
    (target as Element).parentElement?.classList.remove('bad');
    count();
  });
  if (!before) return;
  for (const [name, value] of Object.entries(before.typed)) {
    const typedIn = field(sheet, name as keyof ComposerInput);
    if (typedIn) typedIn.value = value;
  }
  count();
}

/** Calls `write` if the user is signed in and has a name; otherwise asks for them first. */
export function runWithAuthorName(write: () => void): void {
  if (needAccount(accountReason())) return;
  if (server.user()?.nick) write();
  else QZ.profile?.editSheet({ reason: nameReason(), done: write });
}
