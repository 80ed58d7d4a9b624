/**
 * A simulated tab for tests, with the real storage classes and a diary reduced to the fields that the storage needs.
 */
import { parseJson } from '../parse-json';
import type { DiaryPort, DiaryDocument } from '../diary-port';
import { type SimulatedBrowser, type SimulatedHost, SimulatedPage, MAX_NOTE_LENGTH } from './world-fixture';
import { ownerOf } from './notes-fixture';
import type { NativeHostPort, DiaryStoragePorts } from './ports';
import { DiaryStorage } from './diary-storage';

interface Entry {
  id: string;
  /** The date of a closed day. */
  d?: string;
  /** Changes with each edit of the entry. */
  version: number;
}

export interface TestDiary {
  pfId: string;
  updatedAt: number;
  settings: Record<string, unknown>;
  ops: Entry[];
  days: Entry[];
  /** Data shared by all portfolios. */
  alerts: Entry[];
  live: null;
  long: string;
}

/** A portfolio whose file is too long for messages between tabs. */
const LONG_PORTFOLIO = { pf: 'p1', letters: 60_000 } as const;

export function createTestDiary(pfId: string, ops: Entry[] = []): TestDiary {
  const long = 'x'.repeat(pfId === LONG_PORTFOLIO.pf ? LONG_PORTFOLIO.letters : MAX_NOTE_LENGTH);
  return { pfId, updatedAt: 0, settings: {}, ops, days: [], alerts: [], live: null, long };
}

const castToAppDiary = (diary: TestDiary | null): DiaryDocument | null => diary as unknown as DiaryDocument | null;

export class SimulatedWindow {
  readonly page = new SimulatedPage();
  readonly tab: DiaryStorage;
  doc: TestDiary | null = null;
  /** The texts of damaged files that were saved under another name. */
  readonly damagedCopies: string[] = [];
  private readonly act: { used?: () => void; left?: () => void } = {};

  constructor(
    private readonly browser: SimulatedBrowser,
    host?: SimulatedHost,
  ) {
    this.tab = new DiaryStorage(this.ports(host?.of(this.page) ?? null));
  }

  private ports(host: NativeHostPort | null): DiaryStoragePorts {
    const { browser, page } = this;
    const diary: Partial<DiaryPort> = {
      get: () => castToAppDiary(this.doc),
      recalculateDocument() {},
      filed: (doc) => doc,
      setPortfolioId() {},
      onPortfolioOpened: () => this.list(),
      ownerOf,
      getMarketData: () => ({}),
      mergeMarketData() {},
      onUserDataChanged() {},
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
      userMessages: {
        canSeeMessages: () => true,
        showSaveError() {},
        reportDamagedFile: (_, text) => void this.damagedCopies.push(text),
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
    this.doc = (this.tab.load() as unknown as TestDiary | null) ?? createTestDiary('main');
    return this;
  }

  get ready(): boolean {
    return this.doc !== null && this.page.alive && !this.page.hangs;
  }

  click(): void {
    this.page.happens(() => this.act.used?.());
  }

  /** Changes the diary. Returns whether the app would tell the user that it is saved. */
  async change(make: (doc: TestDiary) => unknown): Promise<boolean> {
    make(this.doc as TestDiary);
    this.tab.saves.save();
    return this.tab.saves.flushToDisk();
  }

  /** Saves the diary in the same way as the app when its page is hidden. */
  hide(): void {
    this.tab.saves.saveOnPageHide();
  }

  /**
   * Closes the tab as a user does. The page still starts to save its last changes, but writes that are unfinished when
   * it ends are lost.
   */
  close(): void {
    this.act.left?.();
    this.hide();
    // The page ends a moment later, so that messages that it has already sent still arrive.
    void Promise.resolve().then(() => this.kill());
  }

  kill(): void {
    this.browser.close(this.page);
  }

  portfolio(portfolioId: string): TestDiary | null {
    return this.doc?.pfId === portfolioId
      ? this.doc
      : (this.tab.portfolios.read(`pf-${portfolioId}`) as TestDiary | null);
  }

  private list(): boolean {
    const known = parseJson<{ list: { id: string }[] }>(this.tab.portfolios.readText('portfolios'));
    return this.tab.portfolios.write(
      'portfolios',
      JSON.stringify({ list: known?.list ?? [], current: this.doc?.pfId }),
    );
  }

  private putInPlace(doc: TestDiary): boolean {
    const before = this.doc;
    this.doc = doc;
    if (this.tab.saves.saveNow()) return true;
    this.doc = before;
    return false;
  }

  /**
   * Restores these portfolios from a backup. The first one replaces the open diary, and the others are written to their
   * own files.
   */
  restore([opening, ...others]: readonly [TestDiary, ...TestDiary[]]): Promise<boolean> {
    const { portfolios, saves } = this.tab;
    saves.save();
    saves.tryFlush();
    for (const doc of others) portfolios.write(`pf-${doc.pfId}`, JSON.stringify(doc));
    this.putInPlace(opening);
    this.list();
    portfolios.delete(`pf-${opening.pfId}`);
    return saves.flushToDisk();
  }

  /**
   * Switches to another portfolio in the same order of steps as the app. Returns false if this fails, for example
   * because another tab is the leader or the disk is full.
   */
  switchTo(portfolioId: string): boolean {
    const { portfolios, saves } = this.tab;
    const closing = this.doc;
    if (!closing || closing.pfId === portfolioId || !this.tab.leaderElection.isLeader() || !saves.flush()) return false;
    const opening = this.portfolio(portfolioId);
    if (!opening || !portfolios.write(`pf-${closing.pfId}`, JSON.stringify(closing))) return false;
    opening.alerts = closing.alerts;
    if (!this.putInPlace(opening)) return false;
    this.list();
    portfolios.delete(`pf-${portfolioId}`);
    return true;
  }

  /** Opens another portfolio, and returns to the previous one if there is no space. */
  async open(portfolioId: string): Promise<void> {
    const before = this.doc?.pfId ?? '';
    if (this.switchTo(portfolioId) && !(await this.tab.saves.flushToDisk()) && this.doc?.pfId === portfolioId)
      this.switchTo(before);
  }
}
