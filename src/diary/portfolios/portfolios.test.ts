// @vitest-environment happy-dom
/** Tests that no data is lost when a device with several portfolios stops at any moment. */
import * as fc from 'fast-check';
import { afterEach, expect, test, vi } from 'vitest';
import { createHost } from '../../../tests/fakes/simulated-host';
import type { Diary } from '../types';

/**
 * A simulated disk. `cuts` has a copy of all files after each write and each deletion, with which a test can restart
 * the app.
 */
class Disk extends Map<string, string> {
  cuts: Disk[] = [];

  static copy(files: Iterable<[string, string]>): Disk {
    const disk = new Disk();
    for (const [name, text] of files) Map.prototype.set.call(disk, name, text);
    return disk;
  }

  override set(name: string, text: string): this {
    super.set(name, text);
    this.cuts.push(Disk.copy(this));
    return this;
  }

  override delete(name: string): boolean {
    const there = super.delete(name);
    if (there) this.cuts.push(Disk.copy(this));
    return there;
  }
}

const whole = (text: string | null): string | null => text;

/**
 * Starts the app with the files of a disk. `refused` decides which writes fail, and `given` can change the text that
 * the app reads from a file.
 */
async function start(files: Disk, refused: (name: string, text: string) => boolean = () => false, given = whole) {
  vi.resetModules();
  vi.stubGlobal('QZ', undefined);
  const write = (name: string, text: string): boolean => !refused(name, text) && Boolean(files.set(name, text));
  const answer = { writeFile: write, readFile: (name: string) => given(files.get(name) ?? null) };
  vi.stubGlobal('QZAndroid', createHost({ kind: 'android', store: files, answer }).bridge);
  const [{ engine }, { pf }, { sumpf }, { store }, { openStoredDiary }] = await Promise.all([
    import('../engine'),
    import('../../app/pf'),
    import('../../app/sumpf'),
    import('../../foundation/store'),
    import('../opening/open-stored-diary'),
    // This module shows the message about a damaged file.
    import('../../foundation/ui'),
  ]);
  openStoredDiary();
  pf.init();
  const doc = (): Diary => engine.get() ?? engine.newDb();
  const note = (text: string): void => {
    engine.addOp({ d: '2026-01-05', type: 'note', note: text });
    store.save();
  };
  /** Returns the texts of the notes in each portfolio, by the portfolio's name. The open portfolio comes first. */
  const all = (): Record<string, string[]> => {
    const docs = [{ name: doc().settings.portfolioName, db: doc() }, ...pf.others()];
    return Object.fromEntries(docs.map(({ name, db }) => [name, db.ops.map((op) => op.note ?? '')]));
  };
  return {
    engine,
    pf,
    sumpf,
    store,
    doc,
    note,
    all,
    toasts: () => [...document.querySelectorAll('.toast')].map((one) => one.textContent?.trim()),
  };
}
type App = Awaited<ReturnType<typeof start>>;

afterEach(() => {
  vi.unstubAllGlobals();
  document.body.replaceChildren();
});

const idOf = ({ pf }: App, name: string): string => pf.list().find((one) => one.name === name)?.id ?? '';

/** Creates a disk with three portfolios, each with one note. "Основной" is open. */
async function three(): Promise<Disk> {
  const files = new Disk();
  const app = await start(files);
  app.note('a');
  for (const [name, text] of [
    ['Second', 'b'],
    ['Third', 'c'],
  ] as const) {
    app.pf.create(name);
    app.note(text);
  }
  app.pf.switchTo('main');
  app.store.flush();
  return Disk.copy(files);
}

const THREE = { Основной: ['a'], Second: ['b'], Third: ['c'] };

function stored(app: App, id: string, name: string, text: string): Diary {
  const made = app.engine.newDb();
  made.ops.push({ id: text, d: '2025-01-05', t: 0, type: 'note', note: text });
  return Object.assign(made, { pfId: id, settings: { ...made.settings, portfolioName: name, theme: 'light' } });
}

/** Returns a backup with earlier states of "Основной" and "Second", and with a portfolio from another device. */
function copyOf(app: App): { db: Diary; portfolios: object[] } {
  const second = idOf(app, 'Second');
  return {
    db: stored(app, 'main', 'Основной', 'old a'),
    portfolios: [
      { id: second, name: 'Second', db: stored(app, second, 'Second', 'old b') },
      { id: 'p9', name: 'Fourth', db: stored(app, 'p9', 'Fourth', 'd') },
    ],
  };
}

/** Deletes all data in the same way as the settings page. */
function wipe({ pf, store, engine }: App): void {
  store.flush();
  pf.wipeAll();
  void store.clear();
  engine.set(engine.newDb());
  store.saveNow();
}

const NEW = { ...THREE, Основной: ['a', 'new'] };
const COPY = { Основной: ['old a'], Second: ['old b'], Fourth: ['d'] };

/**
 * Changes to the portfolios, each with the notes of every portfolio afterwards (`done`). If the app is interrupted
 * during a change, the next start must find the state before the change, the state after it, or `halfway`.
 */
const CHANGES: [name: string, act: (app: App) => unknown, done: object, halfway?: object][] = [
  ['another portfolio opens', (app) => app.pf.switchTo(idOf(app, 'Second')), NEW],
  ['a portfolio is made', (app) => app.pf.create('Fifth'), { ...NEW, Fifth: [] }],
  [
    'a closed portfolio is deleted',
    (app) => app.pf.remove(idOf(app, 'Third')),
    { Основной: ['a', 'new'], Second: ['b'] },
  ],
  ['the open portfolio is deleted', (app) => app.pf.remove('main'), { Second: ['b'], Third: ['c'] }],
  ['a copy is merged in', (app) => app.pf.restoreSet(copyOf(app)), { ...COPY, Third: ['c'] }],
  ['a copy replaces the set', (app) => app.pf.restoreSet(copyOf(app), { replace: true }), COPY],
  [
    'a copy replaces the set, the open one stays open',
    (app) => app.pf.restoreSet(copyOf(app), { replace: true, preserveCurrent: true }),
    COPY,
  ],
  ['everything is wiped', wipe, { Основной: [] }, { Основной: ['a', 'new'] }],
];

test.each(CHANGES)(
  '%s: if the app stops after any write, the next start finds every entry',
  async (_, act, done, halfway = done) => {
    const files = await three();
    const app = await start(files);
    app.note('new');
    await act(app);
    expect(app.all()).toEqual(done);

    const cuts = [...files.cuts, files];
    for (const cut of cuts) {
      const again = await start(cut);
      const found = again.all();
      expect([NEW, halfway, done]).toContainEqual(found);
      // Every portfolio can be opened and changed.
      for (const { id } of again.pf.list()) {
        expect(again.pf.switchTo(id)).toBe(true);
        again.note('later');
      }
      again.store.flush();
      const later = Object.fromEntries(Object.entries(found).map(([name, notes]) => [name, [...notes, 'later']]));
      expect((await start(cut)).all()).toEqual(later);
    }
    expect(cuts.length).toBeGreaterThan(2);
  },
);

test.each(CHANGES.slice(0, -1))('%s: a failed write leaves either all or nothing changed', async (_, act, done) => {
  const files = await three();
  for (const lasting of [true, false]) {
    for (let failing = 1, writes = failing; writes >= failing; failing++) {
      writes = -1e9;
      const disk = Disk.copy(files);
      // Even a full disk has enough space for the previous texts of its files.
      const app = await start(
        disk,
        (name, text) => ++writes === failing || (lasting && writes > failing && text !== files.get(name)),
      );
      app.note('new');
      app.store.flush();
      writes = 0;
      let answer: unknown;
      try {
        answer = await act(app);
      } catch (error) {
        answer = error instanceof Error && error.message;
      }
      const failed = [false, null, 'Не удалось сохранить портфель'].includes(answer as string);
      expect(app.all()).toEqual(failed ? NEW : done);
      expect((await start(disk)).all()).toEqual(failed ? NEW : done);
    }
  }
});

/**
 * Simulates a full disk. Returns a function that refuses each write with which the files would take more space than
 * they do now.
 */
function full(files: Disk): (name: string, text: string) => boolean {
  const size = (): number => [...files.values()].join('').length;
  const room = size();
  return (name, text) => size() - (files.get(name)?.length ?? 0) + text.length > room;
}

test.each<[name: string, act: (app: App) => unknown, found: object]>([
  ['deleting another portfolio', (app) => app.pf.remove(idOf(app, 'Third')), { Основной: ['a', 'new'], Second: ['b'] }],
  ['a smaller copy', (app) => app.pf.restoreSet({ db: { ...app.doc(), ops: [] } }), { ...THREE, Основной: [] }],
])('%s works while the storage is full', async (_, act, found) => {
  const files = await three();
  const app = await start(files, full(files));
  app.note('new');
  expect(await app.store.written()).toBe(false);
  expect(await act(app)).toBeTruthy();
  expect((await start(files)).all()).toEqual(found);
});

test('an open combined portfolio is built from the newest entries at the next start if the app stops after any write', async () => {
  const files = await three();
  const { pf } = await start(files);
  pf.create('All', { sum: pf.list().map(({ id }) => id) });
  expect(files.get('qz-diary.json')).not.toContain('"note"');
  for (const [name, act] of CHANGES.slice(0, -1)) {
    // This change is left out, because an interruption may leave an additional portfolio.
    if (name === 'a portfolio is made') continue;
    const disk = Disk.copy(files);
    const app = await start(disk);
    const before = app.all();
    expect(before['All']).toEqual(['a', 'b', 'c']);
    await act(app);
    const after = app.all();
    for (const cut of disk.cuts) expect([before, after]).toContainEqual((await start(cut)).all());
  }
});

const MAIN = 'qz-diary.json';
const REGISTRY = 'portfolios.json';
const without = (text: string | undefined, key: string): string =>
  JSON.stringify({ ...(JSON.parse(text ?? '{}') as object), [key]: undefined });

test('an open combined portfolio no longer counts a portfolio that another device has deleted', async () => {
  const app = await start(await three());
  app.pf.create('All', { sum: app.pf.list().map(({ id }) => id) });
  const gone = idOf(app, 'Third');
  const kept = app.pf.others().filter(({ id }) => id !== gone);
  await app.pf.restoreSet({ db: app.doc(), portfolios: kept }, { replace: true, preserveCurrent: true });
  expect([app.doc().ops.map(({ note }) => note), app.doc().sum?.missing]).toEqual([['a', 'b'], [gone]]);
});

test('the question before a deletion names the combined portfolios that lose this one', async () => {
  const { pf } = await start(await three());
  const [main = '', second = '', third = ''] = pf.list().map(({ id }) => id);
  pf.create('Family', { sum: [main, second] });
  const ask = (id: string): string => {
    pf.menu(id);
    [...document.querySelectorAll<HTMLElement>('.pf-sheet .btn.danger')].at(-1)?.click();
    return [...document.querySelectorAll('.confirm-sheet')].at(-1)?.textContent ?? '';
  };
  expect(ask(second)).toContain('Он исчезнет и из этих общих портфелей: «Family».');
  expect(ask(third)).not.toContain('Family');
});

test.each<[name: string, damage: (files: Disk) => void, found: object]>([
  ['the main file is damaged', (files) => files.set(MAIN, '{"ops":['), { ...THREE, Основной: [] }],
  [
    'it is damaged, and a copy of its portfolio is there',
    (files) => {
      files.set('pf-main.json', files.get(MAIN) ?? '');
      files.set(MAIN, '{"ops":[');
    },
    THREE,
  ],
  [
    'it is damaged, the registry too, and the first portfolio was closed',
    (files) => {
      files.set('pf-main.json', files.get(MAIN) ?? '');
      files.set(MAIN, '');
      files.set(REGISTRY, '{');
    },
    THREE,
  ],
  [
    'the main file doesn’t say whose it is, and its place is taken',
    (files) => {
      files.set('pf-main.json', files.get(MAIN) ?? '');
      files.set(
        MAIN,
        without(files.get(MAIN), 'pfId').replaceAll('Основной', 'Old').replace('"note":"a"', '"note":"old"'),
      );
    },
    { ...THREE, Old: ['old'] },
  ],
  [
    'the registry doesn’t know the open portfolio',
    (files) => {
      files.set(
        REGISTRY,
        (files.get(REGISTRY) ?? '').replace('"id":"main"', '"id":"gone"').replace('Основной', 'Gone'),
      );
    },
    THREE,
  ],
  [
    'the registry is gone, and another portfolio than the first is open',
    (files) => {
      const second = [...files.keys()].find((name) => files.get(name)?.includes('"b"')) ?? '';
      files.set('pf-main.json', files.get(MAIN) ?? '');
      files.set(MAIN, files.get(second) ?? '');
      files.delete(REGISTRY);
    },
    THREE,
  ],
])('the app starts with every portfolio that can be recovered when %s', async (_, damage, found) => {
  vi.spyOn(console, 'error').mockReturnValue();
  const files = await three();
  damage(files);
  const app = await start(files);
  expect(app.all()).toEqual(found);
  // Later changes don't overwrite the recovered data.
  app.note('new');
  app.store.flush();
  for (const { id } of app.pf.list()) app.pf.switchTo(id);
  const notes = Object.values((await start(files)).all())
    .flat()
    .toSorted();
  expect(notes).toEqual([...Object.values(found).flat(), 'new'].toSorted());
});

test('no portfolio is lost if the native host returns nothing or half of the files after the diary itself was read', async () => {
  const base = await three();
  for (const part of [0, 0.5]) {
    for (let good = 1; good < 9; good++) {
      const files = Disk.copy(base);
      let left = good;
      const app = await start(files, undefined, (text) =>
        left-- > 0 ? text : (text?.slice(0, text.length * part) ?? null),
      );
      left = Infinity;
      // The account gets this list, and other devices delete the portfolios that are missing in it.
      expect(app.pf.list()).toHaveLength(3);
      app.pf.create('Fourth');
      expect((await start(files)).all()).toEqual({ ...THREE, Fourth: [] });
    }
  }
});

const aside = (files: Disk): string[] => [...files].flatMap(([name, text]) => (name.includes('unread') ? [text] : []));
const DAY = { d: '2026-01-05', src: 'auto' };

test.each<[name: string, file: (whole: Diary) => unknown, notes: string[], told: string | null]>([
  ['a list', () => [], [], 'Портфель не читается'],
  ['null', () => null, [], 'Портфель не читается'],
  ['a number', () => 5, [], 'Портфель не читается'],
  ['operations as a record', (doc) => ({ ...doc, ops: { ...doc.ops } }), [], 'Портфель открылся не полностью'],
  [
    'a day without a date',
    (doc) => ({ ...doc, days: [DAY, { src: 'auto' }] }),
    ['a'],
    'Портфель открылся не полностью',
  ],
  [
    'a stake that begins with a number',
    (doc) => ({
      ...doc,
      stakes: [{ id: 's', asset: 'USDT', qty: 1, apr: 5, term: 30, start: 20260105, payout: 'daily' }],
    }),
    ['a'],
    'Портфель открылся не полностью',
  ],
  [
    'a report day with an asset that is none',
    (doc) => ({ ...doc, days: [{ d: '2026-01-04', src: 'excel', usd: 5, assets: { USDT: null } }] }),
    ['a'],
    'Портфель открылся не полностью',
  ],
  [
    'a baseline without a day',
    (doc) => ({ ...doc, baseline: { d: 'then', q: { USDT: 5 }, alloc: {}, flow: 0 } }),
    ['a'],
    'Портфель открылся не полностью',
  ],
  [
    'holes only',
    (doc) => ({ ...doc, stakes: null, days: [null], settings: { ...doc.settings, quotes: [null] } }),
    ['a'],
    null,
  ],
])('a main file with unreadable parts is set aside with a message: %s', async (_, file, notes, told) => {
  vi.spyOn(console, 'error').mockReturnValue();
  const files = await three();
  const text = JSON.stringify(file(JSON.parse(files.get(MAIN) ?? '') as Diary));
  files.set(MAIN, text);
  const app = await start(files);
  expect(app.doc().settings.quotes ?? []).toEqual([]);
  app.note('new');
  expect(await app.store.written()).toBe(true);
  expect(/Портфель (?:не читается|открылся не полностью)/.exec(document.body.textContent)?.[0] ?? null).toBe(told);
  const again = await start(files);
  expect(again.all()).toEqual({ ...THREE, Основной: [...notes, 'new'] });
  expect(aside(files)).toEqual(told ? [text] : []);
  expect(await again.store.clear()).toBe(true);
  expect(aside(files)).toEqual([]);
});

test('a closed portfolio that can only be read in part is copied aside before it opens', async () => {
  const files = await three();
  const app = await start(files);
  const name = `pf-${idOf(app, 'Second')}.json`;
  const text = (files.get(name) ?? '').replace('"days":[]', '"days":[{"usd":5}]');
  files.set(name, text);
  expect(app.pf.switchTo(idOf(app, 'Second'))).toBe(true);
  expect(aside(files)).toEqual([text]);
});

test('damaged entries of a restored backup delete nothing, and its ids become safe file names', async () => {
  const files = await three();
  const app = await start(files);
  const sum = stored(app, 'p7', 'Sum', 'sum');
  Object.assign(sum, { sum: { members: ['main', '../../etc'], created: 0 } });
  const copy = {
    db: stored(app, 'main', 'Основной', 'old a'),
    portfolios: [
      stored(app, idOf(app, 'Second'), 'Second', 'old b'),
      { id: idOf(app, 'Third'), name: 'Third', db: { days: 'lost' } },
      { id: 'main', name: 'Twin', db: stored(app, 'main', 'Twin', 'twin') },
      { id: '../../etc', name: 'Odd', db: stored(app, '../../etc', 'Odd', 'odd') },
      sum,
      null,
      7,
    ],
  };
  const text = JSON.stringify(copy);
  await app.pf.restoreSet(copy, { replace: true });
  expect(app.all()).toEqual({ Основной: ['old a'], Second: ['old b'], Third: ['c'], Odd: ['odd'], Sum: ['sum'] });
  expect([...files.keys()].filter((name) => !/^[\w-]+\.json$/.test(name))).toEqual([]);
  expect(app.pf.others().find(({ name }) => name === 'Sum')?.db.sum?.members).toEqual(['main', idOf(app, 'Odd')]);
  expect(JSON.stringify(copy)).toBe(text);
  await expect(app.pf.restoreSet({ db: {} })).rejects.toThrow('Неверный формат резервной копии');
});

test('a restored portfolio is not listed with the value of the one that it replaces', async () => {
  const app = await start(await three());
  const id = idOf(app, 'Second');
  Object.assign(app.pf.entry(id) ?? {}, { usd: 518, d: 1 });
  await app.pf.restoreSet({
    db: stored(app, 'main', 'Основной', 'a'),
    portfolios: [stored(app, id, 'Second', 'old b')],
  });
  expect(app.pf.list().find((one) => one.id === id)).toEqual({ id, name: 'Second', created: expect.any(Number) });
});

test('a backup that is restored on a new device leaves no empty portfolio beside its own', async () => {
  const files = new Disk();
  const app = await start(files);
  await app.pf.restoreSet({ db: stored(app, 'p8', 'Third', 'c'), portfolios: [stored(app, 'p9', 'Fourth', 'd')] });
  expect(app.all()).toEqual({ Third: ['c'], Fourth: ['d'] });
  expect((await start(files)).all()).toEqual(app.all());
});

test('a copy from a device on which another portfolio is open changes neither the order of the list nor its values', async () => {
  const app = await start(await three());
  const [main, second, third] = ['main', idOf(app, 'Second'), idOf(app, 'Third')];
  Object.assign(app.pf.entry(second) ?? {}, { usd: 518, d: 1 });
  await app.pf.restoreSet(
    {
      db: stored(app, 'p9', 'Fourth', 'd'),
      portfolios: [third, second, main].map((id) => stored(app, id, app.pf.entry(id)?.name ?? '', 'new')),
    },
    { replace: true, preserveCurrent: true },
  );
  expect(app.pf.list().map(({ name, usd }) => [name, usd])).toEqual([
    ['Основной', undefined],
    ['Second', 518],
    ['Third', undefined],
    ['Fourth', undefined],
  ]);
});

test.each([
  ['has categories if a linked one was open', { pfKind: 'api', useCats: false }, undefined],
  ['has none if the open one had none', { useCats: false }, false],
] as const)('a new portfolio %s', async (_, settings, useCats) => {
  const app = await start(new Disk());
  Object.assign(app.doc().settings, settings);
  app.pf.create('Sum', { sum: ['main'] });
  expect(app.doc().settings.useCats).toBe(useCats);
});

test('the app’s settings and alerts move to the portfolio that opens, which keeps its own settings', async () => {
  const app = await start(await three());
  const { settings } = app.doc();
  Object.assign(settings, { theme: 'light', paper: { cash: 1 }, kpiCat: 'BTC', m181t: false });
  app.doc().alerts = [{ id: 'x' }];
  app.pf.switchTo(idOf(app, 'Second'));
  expect(app.doc().settings).toMatchObject({ theme: 'light', portfolioName: 'Second', setup: 'new', m181t: true });
  expect(app.doc().settings.paper).toBe(settings.paper);
  expect(app.doc().settings.kpiCat).toBeUndefined();
  expect(app.doc().alerts).toEqual([{ id: 'x' }]);
  app.pf.switchTo('main');
  expect(app.doc().settings.kpiCat).toBe('BTC');
});

test('portfolios can be renamed, and the last one can’t be deleted', async () => {
  const app = await start(new Disk());
  expect([app.pf.count(), app.pf.remove('main')]).toEqual([1, false]);
  app.pf.rename('main', ' Mine ');
  expect(app.doc().settings.portfolioName).toBe('Mine');
  expect(app.pf.nameTaken('mine')).toBe(true);
  app.pf.rename('main', 'Основной');
  const id = app.pf.create('Two') ?? '';
  app.pf.rename('main', 'First');
  expect(app.pf.list().map(({ name }) => name)).toEqual(['First', 'Two']);
  app.pf.switchTo('main');
  expect(app.doc().settings.portfolioName).toBe('First');
  expect([app.pf.remove(id), app.pf.remove('main')]).toEqual([true, false]);
});

test('no entry is lost if the app stops again and again in the middle of changes', async () => {
  const files = await three();
  const step = fc.record({
    change: fc.constantFrom(...CHANGES.slice(0, -1)),
    stop: fc.double({ min: 0, max: 1, noNaN: true }),
  });
  await fc.assert(
    fc.asyncProperty(fc.array(step, { minLength: 8, maxLength: 8 }), async (steps) => {
      let disk = files;
      for (const [
        i,
        {
          change: [, act],
          stop,
        },
      ] of steps.entries()) {
        disk = Disk.copy(disk);
        const app = await start(disk);
        app.note(`${i}`);
        app.store.flush();
        const before = app.all();
        disk.cuts = [Disk.copy(disk)];
        await act(app);
        const after = app.all();
        disk = disk.cuts[Math.round(stop * (disk.cuts.length - 1))] ?? disk;
        expect([before, after]).toContainEqual((await start(disk)).all());
      }
    }),
    { numRuns: 8 },
  );
});

test.each([
  ['that it heard last', {}, 92],
  ['of the bank that the copy has chosen', { fiats: { RUB: { bank: 7 } } }, 80],
])('after a copy replaces the diary, the device uses the exchange rates %s', async (_, settings, rate) => {
  const app = await start(await three());
  const copy = structuredClone(app.doc());
  Object.assign(copy.settings, { fxBest: { at: 5, sell: { rate: 80 } }, ...settings });
  app.doc().settings.fxBest = { at: 6, sell: { rate: 92 } };
  await app.pf.restoreSet({ db: copy }, { replace: true, preserveCurrent: true });
  expect(app.doc().settings.fxBest?.sell?.rate).toBe(rate);
});

test.each(['main', 'other'])(
  'a synchronised copy keeps the exchanger quotes that this device has stored for past days: %s',
  async (id) => {
    const app = await start(await three());
    const copy = { ...structuredClone(app.doc()), pfId: id };
    app.doc().settings.heard = { '2026-01-05': { RUB: { rate: 90, buy: 91 } } };
    await app.pf.restoreSet({ db: copy }, { replace: true, preserveCurrent: true });
    expect(app.doc().settings.heard).toEqual({ '2026-01-05': { RUB: { rate: 90, buy: 91 } } });
  },
);

test('the last exchanger quote in a restored file is stored for its day, unless this device has a final one for that day', async () => {
  const app = await start(await three());
  const copy = structuredClone(app.doc());
  const day = '2026-01-06';
  Object.assign(copy.settings, { fxMode: 'bestchange', fxBest: { at: 5, day, sell: { rate: 80 } } });
  app.doc().settings.fxBest = { at: 6, day: '2026-01-09', sell: { rate: 92 } };
  await app.pf.restoreSet({ db: copy });
  expect(app.doc().settings).toMatchObject({
    heard: { '2026-01-06': { RUB: { rate: 80 } } },
    fxBest: { sell: { rate: 92 } },
  });
  app.doc().settings.heard = { [day]: { RUB: { rate: 81 } } };
  await app.pf.restoreSet({ db: copy });
  expect(app.doc().settings.heard?.[day]).toEqual({ RUB: { rate: 81 } });
});
