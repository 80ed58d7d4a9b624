/** A simulated browser with its disk and tabs, and a simulated native host, for tests with Vitest's fake timers. */
import { type RecordChange, WriteConflictError } from '../database';
import type { Disk } from '../disk';
import type { NativeHostPort, TabsPort } from './ports';

const DISK_MS = 5;
const MESSAGE_MS = 1;
/**
 * The length, in characters, of the longest change note that fits into local storage or on a nearly full disk. The file
 * of a diary is always longer.
 */
export const MAX_NOTE_LENGTH = 700;

/** What the disk still has space for. */
type FreeSpace = 'all' | 'notes' | 'nothing';

const fits = (letters: number, room: FreeSpace): boolean =>
  letters <= { all: Infinity, notes: MAX_NOTE_LENGTH, nothing: 0 }[room];

type OnMessage = (news: unknown) => void;

/** A simulated page. While it hangs its events wait, and after it is closed they are dropped. */
export class SimulatedPage {
  alive = true;
  private late: (() => void)[] | null = null;

  happens(what: () => void): void {
    if (this.late) this.late.push(what);
    else if (this.alive) what();
  }

  hang(): void {
    this.late ??= [];
  }

  wake(): void {
    const late = this.late ?? [];
    this.late = null;
    // Each event runs in a task of its own.
    for (const what of late) setTimeout(() => this.happens(what));
  }

  get hangs(): boolean {
    return this.late !== null;
  }
}

class Locks {
  private held: { page: SimulatedPage; free(): void } | null = null;
  private queue: { page: SimulatedPage; run(): void }[] = [];

  next(): void {
    if (this.held?.page.alive) return;
    this.held = null;
    this.queue = this.queue.filter(({ page }) => page.alive);
    const next = this.queue.shift();
    if (!next) return;
    this.held = { page: next.page, free: () => {} };
    next.page.happens(next.run);
  }

  of(page: SimulatedPage): Pick<LockManager, 'request'> {
    const request = (_: string, ...rest: unknown[]): Promise<unknown> => {
      const work = rest.at(-1) as (lock: object | null) => unknown;
      if (rest.length > 1 && this.held) return Promise.resolve(work(null));
      return new Promise((done) => {
        const run = (): void => {
          void Promise.resolve(work({})).then((answer) => {
            if (this.held?.page === page) this.held = null;
            done(answer);
            this.next();
          });
        };
        this.queue.push({ page, run });
        this.next();
      });
    };
    return { request } as Pick<LockManager, 'request'>;
  }
}

export class SimulatedBrowser {
  files = new Map<string, string>();
  freeSpace: FreeSpace = 'all';
  /** Notes that closing pages have stored in local storage. */
  private readonly localNotes = new Map<string, string>();
  private number = 0;
  /** The number of the last write, as stored in local storage. */
  private lastStoredNumber = 0;
  /** How often the browser has closed the database. */
  private closings = 0;
  private last = Promise.resolve();
  private readonly locks = new Locks();
  private listeners: { page: SimulatedPage; name: string; hear: OnMessage }[] = [];

  /** If `secure` is false, the pages have no Web Locks, as on a site without HTTPS. */
  constructor(private readonly secure = true) {}

  close(page: SimulatedPage): void {
    page.alive = false;
    this.listeners = this.listeners.filter((one) => one.page !== page);
    this.locks.next();
  }

  private tell(from: SimulatedPage, name: string, news: unknown): void {
    if (!from.alive) return;
    const text = JSON.stringify(news);
    setTimeout(() => {
      for (const { page, hear } of this.listeners.filter((one) => one.name === name && one.page !== from))
        page.happens(() => hear(JSON.parse(text)));
    }, MESSAGE_MS);
  }

  tabs(page: SimulatedPage, act: { used?: () => void; left?: () => void }): TabsPort {
    const listen = (name: string, hear: OnMessage): void => void this.listeners.push({ page, name, hear });
    return {
      locks: () => (this.secure ? this.locks.of(page) : undefined),
      channel: (name, hear) => {
        listen(name, hear as OnMessage);
        return (news) => this.tell(page, name, news);
      },
      handover: {
        say: (text) => this.tell(page, 'last word', text),
        hear: (act) => listen('last word', (text) => act(String(text))),
      },
      onUserActivity: (run) => (act.used = run),
      onPageHide: (run) => (act.left = run),
      visibility: { offerIfHidden() {}, follow() {} },
    };
  }

  /** Closes the database, as a browser sometimes does by itself. With `emptied`, all files in it are lost, too. */
  closeDisk(emptied = false): void {
    this.closings++;
    if (!emptied) return;
    this.files.clear();
    this.number = 0;
  }

  /** Runs a database transaction after all earlier ones. The transaction is dropped if its page is closed before. */
  private transaction<Answer>(page: SimulatedPage, work: () => Answer): Promise<Answer> {
    return new Promise((done, fail) => {
      this.last = this.last.then(async () => {
        await new Promise((pass) => setTimeout(pass, DISK_MS));
        if (!page.alive) return;
        try {
          const answer = work();
          page.happens(() => done(answer));
        } catch (error) {
          page.happens(() => fail(error as Error));
        }
      });
    });
  }

  private put(changes: readonly RecordChange[]): void {
    const letters = changes.reduce(
      (sum, [name, text]) => sum + (text === this.files.get(name) ? 0 : (text ?? '').length),
      0,
    );
    if (!fits(letters, this.freeSpace)) throw new Error('full');
    for (const [name, text] of changes) {
      if (text === null) this.files.delete(name);
      else this.files.set(name, text);
    }
  }

  disk(page: SimulatedPage): Disk {
    let opened = this.closings;
    const transaction = <Answer>(work: () => Answer): Promise<Answer> => {
      const begunIn = opened;
      return this.transaction(page, () => {
        if (begunIn !== this.closings) throw new Error('closed');
        return work();
      });
    };
    return {
      read: () =>
        transaction(() => ({
          files: new Map([...this.localNotes, ...this.files]),
          number: this.number,
          unwritten: [...this.localNotes.keys()].filter((name) => !this.files.has(name)),
          emptied: this.number === 0 && this.lastStoredNumber > 0,
        })),
      readFile: (name) => transaction(() => this.files.get(name) ?? null),
      write: (changes, number, follows) =>
        transaction(() => {
          if (number !== null && follows && !follows(this.number)) throw new WriteConflictError();
          this.put(changes);
          for (const [name] of changes) this.localNotes.delete(name);
          this.number = number ?? this.number;
          this.lastStoredNumber = Math.max(this.lastStoredNumber, this.number);
        }),
      savePendingNotes: (notes) => {
        // Long notes don't fit into the small local storage.
        const short = notes.filter(([, text]) => fits(text?.length ?? 0, 'notes'));
        if (this.freeSpace !== 'nothing') for (const [name, text] of short) this.localNotes.set(name, text ?? '');
      },
      reopen: () => {
        const wasClosed = opened !== this.closings;
        opened = this.closings;
        return Promise.resolve(wasClosed);
      },
    };
  }

  lastNumber(): number {
    return this.lastStoredNumber;
  }
}

export class SimulatedHost {
  readonly files = new Map<string, string>();
  freeSpace: FreeSpace = 'all';
  gives: 'all' | 'half' | 'nothing' = 'all';

  private read(name: string): string | null {
    const text = this.files.get(name) ?? null;
    if (this.gives === 'half') return text && text.slice(0, text.length / 2);
    return this.gives === 'all' ? text : null;
  }

  /**
   * Returns the access of one page to the host's files. After the page is closed, it can no longer write or delete
   * them.
   */
  of(page: SimulatedPage): NativeHostPort {
    const write = (name: string, text: string): boolean =>
      page.alive && fits(text.length, this.freeSpace) && Boolean(this.files.set(name, text));
    return {
      read: (name) => this.read(name),
      write,
      delete: (name) => void (page.alive && this.files.delete(name)),
      writeListed: write,
    };
  }
}
