/** What an admin writes waits on the device until it is saved: no reload, lost session or way back takes it. */
import { user } from '../../../account/client/record';
import { uid } from '../../../foundation/helpers';
import { QZ } from '../../../foundation/qz';
import { loadAux, saveAux } from '../../../foundation/storage/aux-records';
import { isRecord, listOr, recordOr } from '../../../foundation/untrusted';
import { blank, type Draft } from '../ways';

const FILE = 'qz-lib-edit';
const MOST = 10;

interface Left {
  key: string;
  writer: string | undefined;
  article: Draft;
}

export function typedFields({ title, summary, body, tags, pinned, cover }: Draft) {
  return { title, summary, body, tags, pinned, cover };
}

function isWhole(one: unknown): one is Left {
  if (!isRecord(one) || !isRecord(one['article'])) return false;
  const { title, summary, body, tags } = one['article'];
  return [title, summary, body].every((text) => typeof text === 'string') && Array.isArray(tags);
}

/** The newest last. */
function read(): Left[] {
  return listOr(loadAux(FILE)).filter(isWhole);
}

function ofThisPerson(): Left[] {
  const writer = user()?.id;
  return read().filter((one) => one.writer === writer);
}

/** The tab's own memory, which outlasts a reload. */
function keyOfTab(): unknown {
  return recordOr(history.state)[FILE];
}

/** The article that was being written here when the page was loaded anew; what was typed is still to be taken. */
export function leftOpen(): Draft | null {
  const found = ofThisPerson().find(({ key }) => key === keyOfTab());
  return found ? { ...found.article, ...typedFields(blank()) } : null;
}

export class Unsaved {
  /** Its own: another tab that writes the same goes on under the key that it has. */
  private readonly key = uid();
  private readonly writer = user()?.id;
  private saved: string;
  /** The article shows what was typed another time. */
  found = false;

  constructor(
    private readonly article: Draft,
    here: () => boolean,
  ) {
    this.saved = this.print();
    const same = ofThisPerson().filter((one) => one.article.id === article.id);
    const left = same.find(({ key }) => key === keyOfTab()) ?? same.at(-1);
    if (left) {
      Object.assign(article, typedFields(left.article));
      this.found = this.print() !== this.saved;
      this.keep(left.key);
    }
    const unlisten = QZ.on('aux:changed', (name) => {
      if (!here()) unlisten();
      else if (name === FILE && !read().some(({ key }) => key === this.key)) this.keep();
    });
  }

  private print(): string {
    return JSON.stringify(typedFields(this.article));
  }

  /** Written at once, in place of what it was taken from. */
  keep(from = this.key): void {
    const { key, writer, article } = this;
    const all = read();
    const others = all.filter((one) => one.key !== key && one.key !== from);
    const changed = this.print() !== this.saved;
    if (changed && keyOfTab() !== key) history.replaceState({ ...history.state, [FILE]: key }, '');
    if (changed || others.length < all.length)
      saveAux(FILE, [...others, ...(changed ? [{ key, writer, article }] : [])].slice(-MOST));
  }

  /** The article is now as the server has it. */
  settle(): void {
    this.saved = this.print();
    this.found = false;
    this.keep();
  }
}
