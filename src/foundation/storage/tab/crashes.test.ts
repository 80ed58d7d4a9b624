/**
 * Tests that no change is lost after the app has reported it as saved, even if tabs hang, crash, replace each other as
 * the leader (the tab that writes the diary's files) or run out of disk space.
 */
import * as fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MAX_NOTE_LENGTH, SimulatedBrowser, SimulatedHost } from './world-fixture';
import { type TestDiary, createTestDiary, SimulatedWindow } from './window-fixture';

beforeEach(() => {
  for (const kind of ['warn', 'error'] as const) vi.spyOn(console, kind).mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const PORTFOLIOS = ['main', 'p1', 'p2'];
/**
 * A period without user activity, in milliseconds, after which the leader has merged all change notes into the diary's
 * files.
 */
const CALM = 11_000;
const pass = (ms: number): Promise<unknown> => vi.advanceTimersByTimeAsync(ms);

function filled(files: Map<string, string>): void {
  for (const portfolioId of PORTFOLIOS)
    files.set(portfolioId === 'main' ? 'qz-diary' : `pf-${portfolioId}`, JSON.stringify(createTestDiary(portfolioId)));
  files.set('portfolios', JSON.stringify({ list: PORTFOLIOS.map((id) => ({ id })) }));
}

/** Operations and days belong to a portfolio. Alerts belong to the app and are stored in the open portfolio. */
type List = 'ops' | 'days' | 'alerts';

const placeOf = ({ doc }: SimulatedWindow, list: List): string | undefined => (list === 'alerts' ? 'app' : doc?.pfId);

/** Records which changes were confirmed as saved, and which old versions must not appear again. */
class Witness {
  readonly added = new Set<string>();
  readonly outdated = new Set<string>();
  /** Changes that are not confirmed yet, with their window. */
  readonly waiting = new Set<{ window: SimulatedWindow; confirmed(): void }>();
  private versions = 0;

  private async confirm(
    window: SimulatedWindow,
    change: (doc: TestDiary) => unknown,
    confirmed: () => void,
  ): Promise<void> {
    if (!window.ready) return;
    const one = { window, confirmed };
    this.waiting.add(one);
    if (await window.change(change)) confirmed();
    this.waiting.delete(one);
  }

  add(window: SimulatedWindow, list: List = 'ops'): Promise<void> {
    const version = ++this.versions;
    const place = placeOf(window, list);
    const id = `${list}${version}`;
    const add = (doc: TestDiary): unknown => doc[list].push({ id, version, ...(list === 'days' && { d: id }) });
    return this.confirm(window, add, () => this.added.add(`${place} ${id}`));
  }

  change(window: SimulatedWindow, how: 'edit' | 'delete', list: List = 'ops'): Promise<void> {
    const place = placeOf(window, list);
    const one = window.doc?.[list].at(-1);
    if (!one || !this.added.has(`${place} ${one.id}`)) return Promise.resolve();
    const before = `${place} ${one.id} ${one.version}`;
    const change = (doc: TestDiary): void => {
      const others = doc[list].filter((other) => other !== one);
      if (how === 'delete') doc[list] = others;
      else if (list === 'days') doc.days = [...others, { ...one, version: ++this.versions }];
      else one.version = ++this.versions;
    };
    // The entry isn't expected anymore from now on, because a deletion that can't be saved at once may still be written
    // later.
    if (how === 'delete') this.added.delete(`${place} ${one.id}`);
    return this.confirm(window, change, () => this.outdated.add(before));
  }

  /**
   * Closes a window. Its last changes count as saved, because the user has seen them there, unless a full disk
   * (`isFull`) has caused an error message.
   */
  close(window: SimulatedWindow, isFull: boolean): void {
    if (!window.ready) return;
    window.close();
    if (isFull) return;
    for (const one of [...this.waiting].filter((other) => other.window === window)) {
      one.confirmed();
      this.waiting.delete(one);
    }
  }

  /** Returns the entries that are lost, duplicated or outdated. */
  wrongIn(window: SimulatedWindow): string[] {
    const found = PORTFOLIOS.flatMap((portfolioId) => {
      const doc = window.portfolio(portfolioId);
      return doc
        ? [...doc.ops, ...doc.days].map(({ id, version }) => `${portfolioId} ${id} ${version}`)
        : `${portfolioId} is gone`;
    });
    found.push(...(window.doc?.alerts.map(({ id, version }) => `app ${id} ${version}`) ?? []));
    const ids = found.map((text) => text.split(' ', 2).join(' '));
    return [
      ...[...this.added].filter((id) => !ids.includes(id)),
      ...ids.filter((id, i) => ids.indexOf(id) !== i),
      ...found.filter((text) => this.outdated.has(text) || text.endsWith('gone')),
    ];
  }
}

interface Step {
  name: string;
  window: number;
  pick: number;
  wait: number;
}

const steps = (names: readonly string[]): fc.Arbitrary<Step[]> =>
  fc.array(
    fc.record({
      name: fc.constantFrom(...names),
      window: fc.nat(2),
      pick: fc.nat(2),
      wait: fc.constantFrom(0, 0, 1, 4, 20, 700, 1500, 12_000),
    }),
    { maxLength: 50, size: 'max' },
  );

const step = (name: string, window: number, wait: number, pick = 0): Step => ({ name, window, pick, wait });

const BY_PERSON: Record<string, (window: SimulatedWindow, witness: Witness, pick: number) => unknown> = {
  add: (window, witness) => witness.add(window),
  edit: (window, witness) => witness.change(window, 'edit'),
  delete: (window, witness) => witness.change(window, 'delete'),
  day: (window, witness) => witness.add(window, 'days'),
  betterDay: (window, witness) => witness.change(window, 'edit', 'days'),
  warn: (window, witness) => witness.add(window, 'alerts'),
  fire: (window, witness) => witness.change(window, 'edit', 'alerts'),
  unwarn: (window, witness) => witness.change(window, 'delete', 'alerts'),
  switch: (window, _, pick) => window.ready && window.open(PORTFOLIOS[pick] ?? ''),
  hide: (window) => window.ready && window.hide(),
  whole: (window) => window.ready && window.tab.saves.saveNow(),
  press: (window) => window.click(),
  // This step saves only market data, which the app does all the time.
  tick: (window) => window.ready && window.tab.saves.save(0, true),
};
const ROOM = ['all', 'notes', 'nothing'] as const;
const GIVES = ['all', 'half', 'nothing'] as const;

/**
 * The leading tab hangs. A third tab becomes the leader and opens the portfolio to which the second tab has just added
 * an entry.
 */
const THIRD_TAB = [
  step('open', 0, 1500),
  step('press', 1, 700),
  step('switch', 1, 700, 1),
  step('press', 0, 1500),
  step('hang', 0, 0),
  step('add', 1, 700),
  step('press', 2, 0),
  step('kill', 0, 1500),
  step('switch', 1, 700, 1),
];

/** A new entry, the whole file and market data are written at the same time. Then the entry is deleted. */
const OVERLAPPING = [
  step('press', 0, 700),
  step('add', 0, 0),
  step('whole', 0, 0),
  step('tick', 0, 20),
  step('delete', 0, 700),
  step('whole', 0, 700),
];

/**
 * One tab hangs while another one opens a different portfolio and the browser closes the database. The user clicks in
 * the hanging tab before it responds again.
 */
const CLOSED_IN_A_SWITCH = [
  step('open', 0, 20),
  step('switch', 2, 0, 1),
  step('add', 0, 1500),
  step('hang', 0, 0),
  step('switch', 2, 0, 2),
  step('close', 0, 700),
  step('press', 0, 0),
  step('wake', 0, 1500),
  step('add', 0, 0),
];

/**
 * The browser closes the database. One tab then adds an entry and hangs before the entry is saved, while the other tab
 * deletes an older entry.
 */
const CLOSED_WHILE_ONE_HANGS = [
  step('add', 0, 700),
  step('close', 0, 0),
  step('add', 1, 0),
  step('delete', 0, 0),
  step('hang', 1, 0),
  step('press', 0, 0),
  step('switch', 0, 0, 1),
  step('add', 0, 1500),
];

/**
 * A tab edits an entry, hangs before it can tell the other tabs, and is closed later. Meanwhile a third tab edits the
 * same entry.
 */
const NEVER_TOLD = [
  step('add', 0, 20),
  step('edit', 1, 0),
  step('hang', 1, 0),
  step('open', 0, 1500),
  step('edit', 2, 0),
  step('press', 0, 0),
  step('kill', 1, 0),
  step('switch', 0, 0, 1),
  step('add', 1, 0),
];

/**
 * A tab writes an entry to the file and hangs before it can tell the other tabs. A new tab reads the entry from the
 * file and edits it, and only then receives the delayed message about it.
 */
const TOLD_LATE = [
  step('press', 0, 0),
  step('add', 0, 12_000),
  step('add', 0, 0),
  step('whole', 0, 0),
  step('hang', 0, 0),
  step('open', 0, 1500),
  step('full', 0, 0, 2),
  step('wake', 0, 0),
  step('edit', 2, 0),
  step('add', 0, 12_000),
];

/**
 * A tab that hung reads another tab's change notes from the disk and merges them into the file. Only afterwards it
 * receives the other tab's messages about the same changes.
 */
const HEARD_LATE = [
  step('hang', 0, 0),
  step('switch', 1, 0, 1),
  step('add', 1, 700),
  step('edit', 1, 0),
  step('press', 0, 0),
  step('hang', 1, 20),
  step('wake', 0, 0),
  step('close', 0, 12_000),
  step('switch', 0, 0, 1),
];

/**
 * Two tabs take turns as the leader while the disk has space for change notes, but not for opening another portfolio.
 */
const NO_ROOM_FOR_A_SWITCH = [
  step('switch', 1, 0, 1),
  step('full', 0, 0, 1),
  step('add', 0, 0),
  step('switch', 1, 0),
  step('press', 0, 0),
  step('add', 0, 20),
  step('press', 1, 0),
  step('switch', 1, 0),
  step('add', 0, 700),
  step('add', 0, 0),
];

/**
 * The second tab becomes the leader with a portfolio whose file was written before the first tab deleted an alert and
 * added another one.
 */
const OLD_FILE = [
  step('warn', 0, 700),
  step('press', 0, 700),
  step('switch', 0, 700, 1),
  step('unwarn', 0, 700),
  step('warn', 0, 700),
  step('whole', 0, 700),
  step('press', 1, 1500),
];

/**
 * Without HTTPS, a new tab becomes the leader. The file that it has read is from before another tab added an alert and
 * opened another portfolio.
 */
const ALERT_IN_A_SWITCH = [step('close', 0, 0), step('warn', 1, 0), step('switch', 1, 0, 1), step('open', 0, 0)];

/**
 * One tab deletes an alert and opens another portfolio immediately afterwards. Then the user continues in the other
 * tab.
 */
const ALERT_GONE_IN_A_SWITCH = [
  step('switch', 1, 0, 1),
  step('warn', 0, 0),
  step('add', 0, 700),
  step('unwarn', 1, 0),
  step('switch', 1, 0),
  step('press', 0, 0),
];

/**
 * An alert is stored in a change note while another portfolio is open. Then the alert is deleted, and the whole file is
 * written immediately.
 */
const DELETED_AND_HIDDEN = [
  step('open', 0, 0),
  step('warn', 0, 12_000),
  step('warn', 0, 0),
  step('switch', 2, 0, 1),
  step('warn', 2, 1500),
  step('unwarn', 2, 0),
  step('whole', 2, 0),
];

const HISTORIES = [
  OLD_FILE,
  ALERT_IN_A_SWITCH,
  ALERT_GONE_IN_A_SWITCH,
  DELETED_AND_HIDDEN,
  THIRD_TAB,
  OVERLAPPING,
  CLOSED_IN_A_SWITCH,
  CLOSED_WHILE_ONE_HANGS,
  NEVER_TOLD,
  TOLD_LATE,
  HEARD_LATE,
  NO_ROOM_FOR_A_SWITCH,
];

test.each([
  ['with locks', true],
  ['over plain http', false],
])('whatever three tabs do %s, no saved change is lost and no outdated entry returns', async (_, secure) => {
  const names = [
    ...Object.keys(BY_PERSON),
    'add',
    'press',
    'switch',
    'hang',
    'wake',
    'wake',
    'kill',
    'leave',
    'open',
    'full',
    'close',
  ];
  const history = fc.asyncProperty(steps(names), async (steps) => {
    vi.useFakeTimers().clearAllTimers();
    const browser = new SimulatedBrowser(secure);
    const witness = new Witness();
    filled(browser.files);
    const all: SimulatedWindow[] = [];
    const open = async (ms: number): Promise<SimulatedWindow> => {
      const window = new SimulatedWindow(browser);
      all.push(window);
      void window.start();
      await pass(ms);
      return window;
    };
    await open(1000);
    await open(1000);
    for (const { name, window: at, pick, wait } of steps) {
      const alive = all.filter(({ page }) => page.alive);
      const window = alive[at % alive.length];
      if (name === 'full') browser.freeSpace = ROOM[pick] ?? 'all';
      else if (name === 'close') browser.closeDisk();
      else if (!window || (name === 'open' && alive.length < 3)) await open(0);
      else if (name === 'hang') window.page.hang();
      else if (name === 'wake') window.page.wake();
      else if (name === 'kill') window.kill();
      else if (name === 'leave') witness.close(window, browser.freeSpace !== 'all');
      else void BY_PERSON[name]?.(window, witness, pick);
      await pass(wait);
    }

    browser.freeSpace = 'all';
    for (const { page } of all) page.wake();
    await pass(15_000);
    expect([...witness.waiting].filter(({ window }) => window.page.alive)).toHaveLength(0);
    for (const window of all.filter(({ ready }) => ready)) expect(witness.wrongIn(window)).toEqual([]);
    for (const window of all) window.kill();
    expect(witness.wrongIn(await open(5000))).toEqual([]);
  });
  await fc.assert(history, { numRuns: 300, examples: HISTORIES.map((steps): [Step[]] => [steps]) });
});

test('whatever a native host fails to read or write for a while, no saved change is lost', async () => {
  const names = [...Object.keys(BY_PERSON), 'add', 'add', 'kill', 'gives', 'gives', 'full'];
  const history = fc.asyncProperty(steps(names), async (steps) => {
    vi.useFakeTimers().clearAllTimers();
    const host = new SimulatedHost();
    const witness = new Witness();
    filled(host.files);
    const open = (): SimulatedWindow => {
      const window = new SimulatedWindow(new SimulatedBrowser(), host);
      void window.start();
      return window;
    };
    let window = open();
    for (const { name, pick, wait } of steps) {
      if (name === 'kill') window.kill();
      else if (name === 'full') host.freeSpace = ROOM[pick] ?? 'all';
      else if (name === 'gives') host.gives = GIVES[pick] ?? 'all';
      else void BY_PERSON[name]?.(window, witness, pick);
      // The window is also opened again when it has reloaded itself.
      if (!window.page.alive) window = open();
      await pass(wait);
    }
    Object.assign(host, { gives: 'all', freeSpace: 'all' });
    await pass(5000);
    window.kill();
    window = open();
    await pass(5000);
    expect(witness.wrongIn(window)).toEqual([]);
  });
  // In this example nothing can be read for a while after the start, though writing works.
  const deaf = [step('gives', 0, 0, 2), step('kill', 0, 1500), step('add', 0, 1000), step('gives', 0, 0, 0)];
  await fc.assert(history, { numRuns: 300, examples: [[deaf]] });
});

/** Opens a window and waits until it has started. */
async function opened(browser: SimulatedBrowser): Promise<SimulatedWindow> {
  const window = new SimulatedWindow(browser);
  void window.start();
  await pass(1000);
  return window;
}

async function done<Answer>(work: Promise<Answer>): Promise<Answer> {
  await pass(1000);
  return work;
}

const enter = (window: SimulatedWindow, id: string): Promise<boolean> =>
  done(window.change(({ ops }) => ops.push({ id, version: 1 })));
const entries = (window: SimulatedWindow, portfolioId: string): string[] | undefined =>
  window.portfolio(portfolioId)?.ops.map(({ id }) => id);

test('a change is saved when its note fits on the disk, even if the whole file didn’t fit before', async () => {
  vi.useFakeTimers();
  const browser = new SimulatedBrowser();
  filled(browser.files);
  const window = await opened(browser);
  browser.freeSpace = 'notes';
  expect(await enter(window, 'a')).toBe(true);
  window.hide();
  await pass(CALM);
  expect(await enter(window, 'b')).toBe(true);
  // This switch fails, because the other portfolio's data doesn't fit on the disk. The previous portfolio is then
  // opened again.
  await done(window.open('p1'));
  expect(await enter(window, 'c')).toBe(true);
  window.kill();
  expect(entries(await opened(browser), 'main')).toEqual(['a', 'b', 'c']);
});

test('a closing page writes only a note of its changes, which the next page merges into the file when the user is inactive', async () => {
  vi.useFakeTimers();
  const browser = new SimulatedBrowser();
  filled(browser.files);
  const file = (): string | undefined => browser.files.get('qz-diary');
  const before = file();
  const window = await opened(browser);
  await enter(window, 'a');
  // The app changes the diary without requesting a write.
  window.doc?.alerts.push({ id: 'b', version: 1 });
  window.hide();
  await pass(100);
  window.kill();
  expect(file()).toBe(before);

  const next = await opened(browser);
  expect([entries(next, 'main'), next.doc?.alerts.map(({ id }) => id)]).toEqual([['a'], ['b']]);
  await pass(CALM);
  expect(JSON.parse(file() ?? '')).toMatchObject({ ops: [{ id: 'a' }], alerts: [{ id: 'b' }] });
  expect([...browser.files.keys()].filter((name) => name.startsWith('qz-note-'))).toEqual([]);
});

test('the last entry before a page closes is saved, even if the disk is busy with a long file', async () => {
  vi.useFakeTimers();
  const browser = new SimulatedBrowser();
  filled(browser.files);
  const enterAndClose = async (window: SimulatedWindow, id: string): Promise<void> => {
    window.tab.saves.saveNow();
    await pass(1);
    // This long record stands for days that the app has recalculated. It makes the note of the last changes too long
    // for local storage.
    window.doc?.days.push({ id: 'x'.repeat(MAX_NOTE_LENGTH), d: id, version: 1 });
    window.doc?.ops.push({ id, version: 1 });
    window.close();
    await pass(1000);
  };
  const [one, two] = [await opened(browser), await opened(browser)];
  await enterAndClose(two, 'a');
  expect(entries(one, 'main')).toEqual(['a']);
  // The first tab has only received the entry, and is killed before it merges the entry into the file.
  one.kill();
  const three = await opened(browser);
  await enterAndClose(three, 'b');
  const four = await opened(browser);
  expect(entries(four, 'main')).toEqual(['a', 'b']);
  // Deleted entries don't return after the notes were merged into the file.
  await pass(CALM);
  await done(four.change((doc) => (doc.ops = [])));
  await pass(CALM);
  four.kill();
  expect(entries(await opened(browser), 'main')).toEqual([]);
});

test.each([true, false])(
  'a change that doesn’t fit on the disk is kept by the tabs still open until there is space (with locks: %s)',
  async (secure) => {
    vi.useFakeTimers();
    const browser = new SimulatedBrowser(secure);
    filled(browser.files);
    const [one, two] = [await opened(browser), await opened(browser)];
    two.click();
    browser.freeSpace = 'nothing';
    expect(await enter(two, 'a')).toBe(false);
    two.close();
    await pass(100);
    // The third tab opens too late to receive the entry. The first tab has received it and must pass it on when it
    // closes.
    const three = await opened(browser);
    one.close();
    await pass(1000);
    expect(entries(three, 'main')).toEqual(['a']);
    browser.freeSpace = 'all';
    three.click();
    await pass(1000);
    expect(await enter(three, 'b')).toBe(true);
    three.kill();
    expect(entries(await opened(browser), 'main')).toEqual(['a', 'b']);
  },
);

test('a portfolio that couldn’t be opened for lack of space can still be read by another tab', async () => {
  vi.useFakeTimers();
  const browser = new SimulatedBrowser();
  filled(browser.files);
  const [one, two] = [await opened(browser), await opened(browser)];
  const entered = enter(two, 'a');
  const switched = two.open('p1');
  browser.freeSpace = 'notes';
  await Promise.all([entered, switched]);
  browser.freeSpace = 'all';
  await enter(one, 'b');
  expect(entries(one, 'p1')).toEqual([]);
});

test('notes that belong to a damaged file are put aside with it, and never merged into the new diary', async () => {
  vi.useFakeTimers();
  const browser = new SimulatedBrowser();
  filled(browser.files);
  const before = await opened(browser);
  await enter(before, 'a');
  before.kill();
  browser.files.set('qz-diary', '{"ops":[');
  const window = await opened(browser);
  expect(window.damagedCopies).toEqual([expect.stringMatching(/^\{"ops":\[\n.*"id":"a"/)]);
  await enter(window, 'b');
  window.kill();
  expect(entries(await opened(browser), 'main')).toEqual(['b']);
});

test('when the browser has emptied a damaged database, the next tab that writes stores all portfolios again', async () => {
  vi.useFakeTimers();
  const browser = new SimulatedBrowser();
  filled(browser.files);
  // The second tab is the leader.
  const [one, two] = [await opened(browser), await opened(browser)];
  await enter(two, 'a');
  await done(two.open('p1'));
  browser.closeDisk(true);
  one.click();
  await pass(1000);
  expect(one.page.alive).toBe(true);
  expect(await enter(one, 'b')).toBe(true);
  for (const window of [one, two]) window.kill();
  const after = await opened(browser);
  expect(PORTFOLIOS.map((portfolioId) => entries(after, portfolioId))).toEqual([['a', 'b'], [], []]);
});

test('a tab still receives a long file after the browser closed its database', async () => {
  vi.useFakeTimers();
  const browser = new SimulatedBrowser();
  filled(browser.files);
  const [one, two] = [await opened(browser), await opened(browser)];
  await enter(two, 'x'.repeat(60_000));
  browser.closeDisk();
  for (const _ of ['opens it again', 'writes the file']) {
    two.hide();
    await pass(CALM);
  }
  expect(browser.files.get('qz-diary')?.length).toBeGreaterThan(60_000);
  expect(one.tab.browserFiles.read('qz-diary')).toHaveLength(browser.files.get('qz-diary')?.length ?? 0);
});

test.each([true, false])(
  'restoring a backup brings back what was deleted just before (with locks: %s)',
  async (secure) => {
    vi.useFakeTimers();
    const browser = new SimulatedBrowser(secure);
    filled(browser.files);
    const window = await opened(browser);
    await enter(window, 'a');
    const copy = (portfolioId: string): TestDiary => structuredClone(window.portfolio(portfolioId) as TestDiary);
    const [main, p1] = [copy('main'), copy('p1')];
    await done(window.change((doc) => (doc.ops = [])));
    expect(await done(window.restore([p1, main]))).toBe(true);
    expect(entries(window, 'main')).toEqual(['a']);
    await pass(70_000);
    window.kill();
    expect(entries(await opened(browser), 'main')).toEqual(['a']);
  },
);
