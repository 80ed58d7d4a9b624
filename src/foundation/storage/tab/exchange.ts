/** What the tabs of a browser tell each other of the diary's files. */
import type { Change } from '../database';
import { isNote } from '../keys';
import type { TabsPort } from './ports';

export interface News {
  changes: Change[];
  /** Files that changed as well and are too long to be passed on: whoever hears of them reads them from the disk. */
  names?: string[];
  /** Of the write; a tab that doesn't lead has none. */
  number: number | null;
}

interface Reader {
  take(news: News): void;
  /** Reads one file from the disk; none where all that is stored is small. */
  readOne(): ((name: string) => Promise<string | null>) | undefined;
  /** It couldn't be read: what was told with it would be missed, too. */
  catchUp(): Promise<void>;
}

/** In letters. */
const LONG = 50_000;

const isLong = ([name, text]: Change): boolean => !isNote(name) && (text?.length ?? 0) > LONG;

export class Exchange {
  private readonly told = new WeakSet<Change>();
  private say: (news: News) => void = () => {};
  /** How many readings of the disk are under way, and what other tabs tell meanwhile. */
  private readings = 0;
  private readonly heardMeanwhile: News[] = [];

  constructor(private readonly reader: Reader) {}

  open(tabs: TabsPort): void {
    this.say = tabs.channel<News>('jovimar-files', (news) => this.follow(news));
  }

  /** Each change is told once. */
  tell(changes: readonly Change[], number: number | null): void {
    const news = changes.filter((change) => !this.told.has(change));
    for (const change of news) this.told.add(change);
    const long = this.reader.readOne() ? news.filter(isLong) : [];
    this.say({
      changes: news.filter((change) => !long.includes(change)),
      names: long.map(([name]) => name),
      number,
    });
  }

  /** What other tabs tell while the disk is read comes after what was found there. */
  async whileReading(find: () => Promise<News>): Promise<void> {
    this.readings++;
    try {
      this.reader.take(await find());
    } finally {
      if (--this.readings === 0) this.heardMeanwhile.splice(0).forEach((news) => this.follow(news));
    }
  }

  private follow(news: News): void {
    if (this.readings > 0) this.heardMeanwhile.push(news);
    else if (!news.names?.length) this.reader.take(news);
    else this.whileReading(() => this.withLongOnes(news)).catch(() => this.reader.catchUp());
  }

  private async withLongOnes({ names = [], changes, number }: News): Promise<News> {
    const texts = await Promise.all(
      names.map(async (name): Promise<Change> => [name, (await this.reader.readOne()?.(name)) ?? null]),
    );
    // What is gone again by now was told in a message of its own.
    return { changes: [...texts.filter(([, text]) => text !== null), ...changes], number };
  }
}
