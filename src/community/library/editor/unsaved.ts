/** What an admin writes waits on the device until it is saved: no reload, lost session or way back takes it. */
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
  /** What the server had when the writing began, in one text. */
  saved: string;
}

/** A text area counts a line break as one character. */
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

/** The newest last. */
function read(): Left[] {
  return arrayOrEmpty(loadAux(FILE)).filter(isWhole);
}

function ofThisPerson(): Left[] {
  const writer = user()?.id;
  return read().filter((one) => one.writer === writer);
}

/** The tab's own memory, which outlasts a reload. */
function keyOfTab(): unknown {
  return recordOrEmpty(history.state)[FILE];
}

/** The article that was being written here when the page was loaded anew; what was typed is still to be taken. */
export function findInterruptedArticle(): ArticleDraft | null {
  const found = ofThisPerson().find(({ key }) => key === keyOfTab());
  return found ? { ...found.article, ...(JSON.parse(found.saved) as ArticleDraft) } : null;
}

/** Another tab may take a text for its own while it is still being written here. */
let putBack = (): void => {};
QZ.on('aux:changed', (name) => name === FILE && putBack());

export class UnsavedArticleStore {
  /** Its own: another tab that writes the same goes on under the key that it has. */
  private readonly key = uid();
  private readonly writer = user()?.id;
  private saved: string;
  private sent = '';
  /** The article shows what was typed another time. */
  found = false;

  constructor(
    private readonly article: ArticleDraft,
    here: () => boolean,
  ) {
    this.saved = textOf(article);
    const same = ofThisPerson().filter((one) => one.article.id === article.id);
    const left = same.find(({ key }) => key === keyOfTab()) ?? same.at(-1);
    if (left) {
      Object.assign(article, pickEditableFields(left.article));
      this.found = textOf(article) !== this.saved;
      if (this.found) this.saved = left.saved;
      this.keep(left.key);
    }
    putBack = () => {
      if (here() && !read().some(({ key }) => key === this.key)) this.keep();
    };
  }

  /** Written at once, in place of what it was taken from. */
  keep(from = this.key): void {
    const { key, writer, article, saved } = this;
    const all = read();
    const others = all.filter((one) => one.key !== key && one.key !== from);
    const changed = textOf(article) !== saved;
    if (changed && keyOfTab() !== key) history.replaceState({ ...history.state, [FILE]: key }, '');
    if (changed || others.length < all.length)
      saveAux(FILE, [...others, ...(changed ? [{ key, writer, article, saved }] : [])].slice(-MOST));
  }

  sending(): void {
    this.sent = textOf(this.article);
  }

  /** Whether the server still has what the writing began with, or got it from here: that answer may have been lost. */
  follows(now: ArticleDraft): boolean {
    return [this.saved, this.sent].includes(textOf(now));
  }

  /** The article is now as the server has it. */
  settle(): void {
    this.saved = textOf(this.article);
    this.found = false;
    this.keep();
  }
}
