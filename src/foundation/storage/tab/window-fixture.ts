/** A person's window: the storage of one tab, and a diary that is only as rich as the storage has to know. */
import { parseJson } from '../parse-json';
import type { DiaryPort, DiaryDocument } from '../diary-port';
import { type SimulatedBrowser, type SimulatedHost, SimulatedPage, MAX_NOTE_LENGTH } from './world-fixture';
import { ownerOf } from './notes-fixture';
import type { HostPort, TabStoragePorts } from './ports';
import { TabStorage } from './tab';

interface Entry {
  id: string;
  /** Of a closed day. */
  d?: string;
  /** Each version of an entry has a number of its own. */
  version: number;
}

export interface Diary {
  pfId: string;
  updatedAt: number;
  settings: Record<string, unknown>;
  ops: Entry[];
  days: Entry[];
  /** The app's, whichever portfolio is open. */
  alerts: Entry[];
  live: null;
  long: string;
}

/** The other tabs read this one from the disk: it is too long to be told. */
const LONG_ONE = { pf: 'p1', letters: 60_000 } as const;

export function emptyDiary(pfId: string, ops: Entry[] = []): Diary {
  const long = 'x'.repeat(pfId === LONG_ONE.pf ? LONG_ONE.letters : MAX_NOTE_LENGTH);
  return { pfId, updatedAt: 0, settings: {}, ops, days: [], alerts: [], live: null, long };
}

/** Behind a port a diary is one of the app's. */
const asDoc = (diary: Diary | null): DiaryDocument | null => diary as unknown as DiaryDocument | null;

export class SimulatedWindow {
  readonly page = new SimulatedPage();
  readonly tab: TabStorage;
  doc: Diary | null = null;
  /** Damaged files that were put aside. */
  readonly aside: string[] = [];
  private readonly act: { used?: () => void; left?: () => void } = {};

  constructor(
    private readonly browser: SimulatedBrowser,
    host?: SimulatedHost,
  ) {
    this.tab = new TabStorage(this.ports(host?.of(this.page) ?? null));
  }

  private ports(host: HostPort | null): TabStoragePorts {
    const { browser, page } = this;
    const diary: Partial<DiaryPort> = {
      get: () => asDoc(this.doc),
      recalculateDocument() {},
      filed: (doc) => doc,
      stamp() {},
      onPortfolioOpened: () => this.list(),
      ownerOf,
      market: () => ({}),
      mergeMarketData() {},
      changed() {},
    };
    return {
      diary: () => diary as DiaryPort,
      host: () => host,
      tabs: browser.tabs(page, this.act),
      disk: {
        initialDisk: browser.disk(page),
        open: async () => browser.disk(page),
        getLastWriteNumber: () => browser.lastNumber(),
      },
      person: {
        canSeeMessages: () => true,
        showSaveError() {},
        reportDamagedFile: (_, text) => void this.aside.push(text),
      },
      page: {
        reload: () => this.kill(),
        isReloading: () => !page.alive,
        onDiarySynced() {},
        onRecordChanged() {},
      },
    };
  }

  async start(): Promise<this> {
    await this.tab.open();
    this.doc = (this.tab.load() as unknown as Diary | null) ?? emptyDiary('main');
    return this;
  }

  get ready(): boolean {
    return this.doc !== null && this.page.alive && !this.page.hangs;
  }

  /** The person presses something. */
  press(): void {
    this.page.happens(() => this.act.used?.());
  }

  /** Answers whether the person was told that it is saved. */
  async change(make: (doc: Diary) => unknown): Promise<boolean> {
    make(this.doc as Diary);
    this.tab.saves.save();
    return this.tab.saves.flushToDisk();
  }

  /** As the app does when it is hidden. */
  hide(): void {
    this.tab.saves.saveOnPageHide();
  }

  /** The person closes it. What the disk hasn't taken by then it drops. */
  close(): void {
    this.act.left?.();
    this.hide();
    // What it still says the others hear.
    void Promise.resolve().then(() => this.kill());
  }

  kill(): void {
    this.browser.close(this.page);
  }

  portfolio(pf: string): Diary | null {
    return this.doc?.pfId === pf ? this.doc : (this.tab.portfolios.read(`pf-${pf}`) as Diary | null);
  }

  private list(): boolean {
    const known = parseJson<{ list: { id: string }[] }>(this.tab.portfolios.text('portfolios'));
    return this.tab.portfolios.write(
      'portfolios',
      JSON.stringify({ list: known?.list ?? [], current: this.doc?.pfId }),
    );
  }

  private putInPlace(doc: Diary): boolean {
    const before = this.doc;
    this.doc = doc;
    if (this.tab.saves.saveNow()) return true;
    this.doc = before;
    return false;
  }

  /** A copy takes the place of all that is here; its first portfolio opens. */
  restore([opening, ...others]: readonly [Diary, ...Diary[]]): Promise<boolean> {
    const { portfolios, saves } = this.tab;
    saves.save();
    saves.tryFlush();
    for (const doc of others) portfolios.write(`pf-${doc.pfId}`, JSON.stringify(doc));
    this.putInPlace(opening);
    this.list();
    portfolios.delete(`pf-${opening.pfId}`);
    return saves.flushToDisk();
  }

  /** In the order in which the portfolios change places. */
  switchTo(pf: string): boolean {
    const { portfolios, saves } = this.tab;
    const closing = this.doc;
    if (!closing || closing.pfId === pf || !this.tab.leaderElection.isLeader() || !saves.flush()) return false;
    const opening = this.portfolio(pf);
    if (!opening || !portfolios.write(`pf-${closing.pfId}`, JSON.stringify(closing))) return false;
    opening.alerts = closing.alerts;
    if (!this.putInPlace(opening)) return false;
    this.list();
    portfolios.delete(`pf-${pf}`);
    return true;
  }

  /** When there is no room for that, the one before is open again. */
  async open(pf: string): Promise<void> {
    const before = this.doc?.pfId ?? '';
    if (this.switchTo(pf) && !(await this.tab.saves.flushToDisk()) && this.doc?.pfId === pf) this.switchTo(before);
  }
}
