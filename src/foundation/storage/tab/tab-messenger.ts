/** What the tabs of a browser tell each other of the diary's files. */
import type { RecordChange } from '../database';
import { isChangeNote, isFrequentlyWritten } from '../keys';
import type { TabsPort } from './ports';
import { isAddedNote } from './pending-changes';

export interface FileChanges {
  changes: RecordChange[];
  /** Files that changed as well and are too long to be passed on: whoever hears of them reads them from the disk. */
  names?: string[];
  /** The notes that lay on the disk before, as the one who made these changes knows. */
  notes?: string[];
  /** The last write of files that this one knew of. */
  upon?: number;
  /** Of the write; a tab that doesn't lead has none. */
  number: number | null;
  /** The page closes, and nobody knows whether the disk gets them. */
  lastWords?: boolean;
}

interface Reader {
  take(news: FileChanges): void;
  /** The notes on the disk, and the last write of files, as this tab knows them. */
  knowledge(): Required<Pick<FileChanges, 'notes' | 'upon'>>;
  /** Also one that is gone again. */
  knowsNote(name: string): boolean;
  /** When the disk was read, it had a later write than that. */
  hasReadSince(number: number): boolean;
  /** Reads one file from the disk; none where all that is stored is small. */
  readOne(): ((name: string) => Promise<string | null>) | undefined;
  /** Reads all of it. */
  catchUp(): Promise<void>;
}

/** In letters. */
const LONG = 50_000;

const isLong = ([name, text]: RecordChange): boolean => !isChangeNote(name) && (text?.length ?? 0) > LONG;

const hasFiles = ({ changes, names = [] }: FileChanges): boolean =>
  names.length > 0 || changes.some(([name]) => !isFrequentlyWritten(name));

export class TabMessenger {
  private readonly told = new WeakSet<RecordChange>();
  private say: (news: FileChanges) => void = () => {};
  /** How many readings of the disk are under way. What other tabs tell meanwhile comes after what is found there. */
  private readings = 0;
  private heard: FileChanges[] = [];

  constructor(private readonly reader: Reader) {}

  open(tabs: TabsPort): void {
    this.say = tabs.channel<FileChanges>('jovimar-files', (news) => {
      this.heard.push(news);
      this.takeHeard();
    });
  }

  /** Each change is told once. */
  tell(changes: readonly RecordChange[], number: number | null, lastWords = false): void {
    const untold = changes.filter((change) => !this.told.has(change));
    for (const change of untold) this.told.add(change);
    // Every note counts, but of a file only its last text.
    const last = new Map(untold);
    const news = untold.filter(([name, text]) => isChangeNote(name) || last.get(name) === text);
    const long = this.reader.readOne() ? news.filter(isLong) : [];
    this.say({
      changes: news.filter((change) => !long.includes(change)),
      names: long.map(([name]) => name),
      ...this.reader.knowledge(),
      number,
      lastWords,
    });
  }

  async holdMessagesDuring(read: () => Promise<unknown>): Promise<void> {
    this.readings++;
    try {
      await read();
    } finally {
      this.readings--;
      this.takeHeard();
    }
  }

  private takeHeard(): void {
    while (this.readings === 0) {
      const news = this.heard.shift();
      if (!news) return;
      if (this.isStrange(news)) {
        // All that has arrived by now is on the disk.
        this.heard = this.heard.filter(({ lastWords }) => lastWords);
        void this.holdMessagesDuring(() => this.reader.catchUp());
      } else if (news.lastWords && hasFiles(news)) void this.holdMessagesDuring(() => this.takeLast(news));
      else if (news.names?.length) void this.holdMessagesDuring(() => this.takeLong(news));
      // Of small records alone the page has written no files.
      else this.reader.take(news.lastWords ? { ...news, number: null } : news);
    }
  }

  /**
   * A tab that hung or was killed may not have told of a note, and what was changed after it can't be made before it. What
   * a file took in before it was told stands there only. And what is told late may be gone again by now.
   */
  private isStrange({ changes, notes = [], upon = 0, lastWords }: FileChanges): boolean {
    if (lastWords) return false;
    const told = changes.filter(isAddedNote).map(([name]) => name);
    const before = [...notes, ...changes.map(([name]) => name).filter(isChangeNote)].filter(
      (name) => !told.includes(name),
    );
    return !(this.reader.hasReadSince(upon) ? told : before).every((name) => this.reader.knowsNote(name));
  }

  /** Of a page that closes the disk may have dropped the files, and what became of notes with them. Each new note holds. */
  private async takeLast({ changes }: FileChanges): Promise<void> {
    await this.reader.catchUp();
    this.reader.take({ changes: changes.filter(isAddedNote), number: null, lastWords: true });
  }

  private async takeLong({ names = [], changes, number }: FileChanges): Promise<void> {
    try {
      const texts = await Promise.all(
        names.map(async (name): Promise<RecordChange> => [name, (await this.reader.readOne()?.(name)) ?? null]),
      );
      // What is gone again by now was told in a message of its own.
      this.reader.take({ changes: [...texts.filter(([, text]) => text !== null), ...changes], number });
    } catch {
      await this.reader.catchUp();
    }
  }
}
