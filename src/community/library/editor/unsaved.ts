/**
 * Stores unsaved changes of articles on the device, so that they survive a reload, an ended session or leaving the
 * page.
 */
import { user } from '../../../account/client/account-record';
import { uid } from '../../../foundation/helpers';
import { QZ } from '../../../foundation/qz';
import { loadAux, saveAux } from '../../../foundation/storage/aux-records';
import { isRecord, arrayOrEmpty, recordOrEmpty } from '../../../foundation/type-guards';
import type { ArticleDraft } from '../navigation';

const FILE = 'qz-lib-edit';
const MOST = 10;

interface Left {
  key: string;
  writer: string | undefined;
  article: ArticleDraft;
  /** The article on the server when the changes began, as JSON. */
  saved: string;
}

/** Line breaks are unified because a text area counts each of them as one character. */
export function pickEditableFields({ title, summary, body, tags, pinned, cover }: ArticleDraft) {
  return { title, summary, body: body.replace(/\r\n?/g, '\n'), tags, pinned, cover };
}

function textOf(article: ArticleDraft): string {
  return JSON.stringify(pickEditableFields(article));
}

function isWhole(one: unknown): one is Left {
  if (!isRecord(one) || !isRecord(one['article']) || typeof one['saved'] !== 'string') return false;
  const { title, summary, body, tags } = one['article'];
  return [title, summary, body].every((text) => typeof text === 'string') && Array.isArray(tags);
}

/** In the order in which they were stored. */
function read(): Left[] {
  return arrayOrEmpty(loadAux(FILE)).filter(isWhole);
}

function ofThisPerson(): Left[] {
  const writer = user()?.id;
  return read().filter((one) => one.writer === writer);
}

/** The key of the article that this browser tab edits. It is kept in the tab's history and survives a reload. */
function keyOfTab(): unknown {
  return recordOrEmpty(history.state)[FILE];
}

/**
 * The article that this tab edited before it was reloaded, as it is on the server. The unsaved changes are applied when
 * the editor opens.
 */
export function findInterruptedArticle(): ArticleDraft | null {
  const found = ofThisPerson().find(({ key }) => key === keyOfTab());
  return found ? { ...found.article, ...(JSON.parse(found.saved) as ArticleDraft) } : null;
}

/** Stores the changes again if another tab has taken them over while this tab still edits them. */
let putBack = (): void => {};
QZ.on('aux:changed', (name) => name === FILE && putBack());

export class UnsavedArticleStore {
  /** A new key for each editor. Another tab that edits the same article has a key of its own. */
  private readonly key = uid();
  private readonly writer = user()?.id;
  private saved: string;
  private sent = '';
  /** Whether the editor shows unsaved changes of an earlier visit. */
  found = false;

  constructor(
    private readonly article: ArticleDraft,
    isOnScreen: () => boolean,
  ) {
    this.saved = textOf(article);
    const same = ofThisPerson().filter((one) => one.article.id === article.id);
    const stored = same.find(({ key }) => key === keyOfTab()) ?? same.at(-1);
    if (stored) {
      Object.assign(article, pickEditableFields(stored.article));
      this.found = textOf(article) !== this.saved;
      if (this.found) this.saved = stored.saved;
      this.keep(stored.key);
    }
    putBack = () => {
      if (isOnScreen() && !read().some(({ key }) => key === this.key)) this.keep();
    };
  }

  /** Stores the changes at once. They replace the entry `replacedKey` that they were restored from. */
  keep(replacedKey = this.key): void {
    const { key, writer, article, saved } = this;
    const all = read();
    const others = all.filter((one) => one.key !== key && one.key !== replacedKey);
    const changed = textOf(article) !== saved;
    if (changed && keyOfTab() !== key) history.replaceState({ ...history.state, [FILE]: key }, '');
    if (changed || others.length < all.length)
      saveAux(FILE, [...others, ...(changed ? [{ key, writer, article, saved }] : [])].slice(-MOST));
  }

  sending(): void {
    this.sent = textOf(this.article);
  }

  /**
   * Whether the article on the server is the one on which the changes are based, or was sent from here in a request
   * whose response was lost.
   */
  follows(onServer: ArticleDraft): boolean {
    return [this.saved, this.sent].includes(textOf(onServer));
  }

  /** Called when the article is the same as on the server. */
  settle(): void {
    this.saved = textOf(this.article);
    this.found = false;
    this.keep();
  }
}
