/**
 * Stores unsaved changes of articles on the device, so that they survive a reload, an ended session or leaving the
 * page.
 */
import { getSignedInUser } from '../../../account/client/account-record';
import { createUniqueId } from '../../../foundation/helpers';
import { on } from '../../../foundation/bus';
import { loadRecord, saveRecord } from '../../../foundation/storage/aux-records';
import { isRecord, arrayOrEmpty, recordOrEmpty } from '../../../foundation/type-guards';
import type { ArticleDraft } from '../navigation';

const RECORD_NAME = 'qz-lib-edit';
const MAX_STORED = 10;

interface UnsavedArticle {
  key: string;
  writer: string | undefined;
  article: ArticleDraft;
  /** The article's editable fields before the unsaved changes, as JSON. */
  saved: string;
}

/**
 * Returns the fields that can be changed in the article editor. Each line break becomes a single character, as in a
 * text area, so that the text area's selection has the same positions in `body`.
 */
export function pickEditableArticleFields({ title, summary, body, tags, pinned, cover }: ArticleDraft) {
  return { title, summary, body: body.replace(/\r\n?/g, '\n'), tags, pinned, cover };
}

function serializeFields(article: ArticleDraft): string {
  return JSON.stringify(pickEditableArticleFields(article));
}

function isUnsavedArticle(one: unknown): one is UnsavedArticle {
  if (!isRecord(one) || !isRecord(one['article']) || typeof one['saved'] !== 'string') return false;
  const { title, summary, body, tags } = one['article'];
  return [title, summary, body].every((text) => typeof text === 'string') && Array.isArray(tags);
}

/** Returns the unsaved articles of all users. The one that was stored most recently is at the end. */
function readStoredArticles(): UnsavedArticle[] {
  return arrayOrEmpty(loadRecord(RECORD_NAME)).filter(isUnsavedArticle);
}

function getOwnStoredArticles(): UnsavedArticle[] {
  const writer = getSignedInUser()?.id;
  return readStoredArticles().filter((one) => one.writer === writer);
}

/**
 * The key of the stored entry that holds this browser tab's unsaved changes. The key is kept in the tab's history and
 * survives a reload.
 */
function getTabKey(): unknown {
  return recordOrEmpty(history.state)[RECORD_NAME];
}

/**
 * Returns the article that this tab edited before it was reloaded, or null if the tab has no unsaved changes. The
 * result doesn't contain these changes, because the editor restores them when it opens.
 */
export function findSavedArticleEditedBeforeReload(): ArticleDraft | null {
  const found = getOwnStoredArticles().find(({ key }) => key === getTabKey());
  return found ? { ...found.article, ...(JSON.parse(found.saved) as ArticleDraft) } : null;
}

/**
 * Stores the unsaved changes of this tab's editor again if another tab has deleted their entry. The other tab does so
 * when it opens the same article, because it then stores the changes under a key of its own. Each new editor replaces
 * this function by its own.
 */
let saveAgainIfMissing = (): void => {};
on('aux:changed', (name) => name === RECORD_NAME && saveAgainIfMissing());

export class UnsavedArticleStore {
  /**
   * The key of the stored entry with this editor's changes. Each editor has a key of its own, even if two tabs edit the
   * same article.
   */
  private readonly key = createUniqueId();
  private readonly writer = getSignedInUser()?.id;
  private saved: string;
  private sent = '';
  /** Whether the editor shows unsaved changes of an earlier visit. */
  hasRestoredText = false;

  constructor(
    private readonly article: ArticleDraft,
    isOnScreen: () => boolean,
  ) {
    this.saved = serializeFields(article);
    const same = getOwnStoredArticles().filter((one) => one.article.id === article.id);
    const stored = same.find(({ key }) => key === getTabKey()) ?? same.at(-1);
    if (stored) {
      Object.assign(article, pickEditableArticleFields(stored.article));
      this.hasRestoredText = serializeFields(article) !== this.saved;
      if (this.hasRestoredText) this.saved = stored.saved;
      this.save(stored.key);
    }
    saveAgainIfMissing = () => {
      if (isOnScreen() && !readStoredArticles().some(({ key }) => key === this.key)) this.save();
    };
  }

  /**
   * Stores the article's unsaved changes immediately. If there are none, deletes the stored entry. The changes may have
   * been restored from an entry with another key: `replacedKey` is that key, and its entry is deleted, too.
   */
  save(replacedKey = this.key): void {
    const { key, writer, article, saved } = this;
    const all = readStoredArticles();
    const others = all.filter((one) => one.key !== key && one.key !== replacedKey);
    const changed = serializeFields(article) !== saved;
    if (changed && getTabKey() !== key) history.replaceState({ ...history.state, [RECORD_NAME]: key }, '');
    if (changed || others.length < all.length)
      saveRecord(RECORD_NAME, [...others, ...(changed ? [{ key, writer, article, saved }] : [])].slice(-MAX_STORED));
  }

  markSent(): void {
    this.sent = serializeFields(this.article);
  }

  /**
   * Whether the article on the server is still the one on which the changes are based. A version that this editor has
   * sent also counts, because the response may have been lost.
   */
  isBasedOn(onServer: ArticleDraft): boolean {
    return [this.saved, this.sent].includes(serializeFields(onServer));
  }

  /** Deletes the stored changes. Must be called when the article is the same as on the server. */
  markSaved(): void {
    this.saved = serializeFields(this.article);
    this.hasRestoredText = false;
    this.save();
  }
}
