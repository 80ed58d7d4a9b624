/** Several tabs of one browser show and change the same diary, and no change may be lost. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Diary } from '../../src/diary/types';
import type { Namespace } from '../../src/foundation/qz';
import { applyPatch, type DocumentPatch } from '../../src/foundation/storage/patch';
import { openInBrowser } from '../open-in-browser';
import { accessDiaryFiles } from './browser-storage';

declare const QZ: Required<Namespace>;

/** Opens the app in another tab and waits for the first screen, because the diary is open by then. */
async function anotherTab(page: Page): Promise<Page> {
  const tab = await page.context().newPage();
  await tab.goto(page.url());
  await tab.waitForSelector('#view[data-view]');
  return tab;
}

/**
 * Resolves once the operation is added and saving is requested. The callback doesn't wait for
 * `save`, so tests poll for the result in the other tab and in the files.
 */
const note = (page: Page, text: string): Promise<void> =>
  page.evaluate((text) => {
    QZ.engine.addOp({ d: '2026-01-05', type: 'note', note: text });
    QZ.store.save();
  }, text);
/** Replaces all alerts by a single one with this `id`, and writes the diary's file. */
const warn = (page: Page, id: string): Promise<unknown> =>
  page.evaluate(async (id) => {
    const doc = QZ.engine.get();
    if (doc) doc.alerts = [{ id }];
    QZ.store.saveNow();
    await QZ.store.written();
  }, id);
const notes = (page: Page): Promise<string[]> =>
  page.evaluate(() => (QZ.engine.get()?.ops ?? []).map((op) => op.note ?? '').toSorted());
/**
 * Reads a portfolio from disk, including changes that were stored after its file was written. Returns the sorted notes
 * of its operations.
 */
async function inFile(page: Page, pf: string): Promise<string[]> {
  const files = await accessDiaryFiles(page);
  // The portfolio may be in either of two files. A missing file is parsed from 'null' and gives
  // null, which the search by `pfId` then skips.
  const docs = ['qz-diary', `pf-${pf}`].map((name) => JSON.parse(files[name] ?? 'null') as Diary | null);
  const doc = docs.find((one) => one?.pfId === pf);
  // Patches are applied in the order of their file names, so that the result doesn't depend on the
  // order of the keys in `files`.
  for (const name of Object.keys(files).toSorted()) {
    const note = name.startsWith('qz-note-')
      ? (JSON.parse(files[name] ?? '') as { pf: string; patch: DocumentPatch })
      : null;
    // Patches for other portfolios are skipped. `applyPatch` has to change `doc` itself, because
    // its return value is ignored and the notes are read from `doc` afterwards.
    if (note?.pf === pf) applyPatch(doc, note.patch);
  }
  return (doc?.ops ?? []).map((op) => op.note ?? '').toSorted();
}

const stored = (page: Page): Promise<string[]> => inFile(page, 'main');
const leads = (page: Page): Promise<boolean> => page.evaluate(() => QZ.store.leads());

test('what is typed in either tab reaches the other one and the file', async () => {
  const one = await openInBrowser();
  await note(one, 'one');
  const two = await anotherTab(one);
  expect(await notes(two)).toEqual(['one']);

  // Both tabs type at once, so either may save before it has heard of the other's note.
  // Overwriting the file with one tab's own diary would lose a note.
  await Promise.all([note(one, 'left'), note(two, 'right')]);
  for (const tab of [one, two]) {
    await expect.poll(() => notes(tab)).toEqual(['left', 'one', 'right']);
    await expect.poll(() => stored(tab)).toEqual(['left', 'one', 'right']);
  }
  // Exactly one of the two tabs leads. Sorting puts false before true, so it doesn't matter which
  // one.
  expect([await leads(one), await leads(two)].toSorted()).toEqual([false, true]);
});

test('tabs that type, delete and take turns without a pause end with the same diary', async () => {
  const one = await openInBrowser();
  const tabs = [one, await anotherTab(one), await anotherTab(one)];
  await Promise.all(
    tabs.map((tab, t) =>
      tab.evaluate(async (t) => {
        for (let i = 0; i < 16; i++) {
          const op = QZ.engine.addOp({ d: '2026-01-05', type: 'note', note: `${t}-${i}` });
          if (i % 3 === 0) QZ.store.saveNow();
          else QZ.store.save((7 * i) % 30);
          // A key press claims the lead, here in rounds 0, 5, 10 and 15 of each tab, so the leader
          // may change while other tabs are still saving.
          if (i % 5 === 0) dispatchEvent(new KeyboardEvent('keydown'));
          await new Promise((done) => {
            setTimeout(done, (11 * i) % 40);
          });
          // The removal comes after the pause, when the operation may already have reached the
          // file or the other tabs. It must disappear there as well, and not come back with a
          // later write.
          if (i % 4 === 0) QZ.engine.removeOp(op.id);
        }
        QZ.store.saveNow();
      }, t),
    ),
  );

  // Rounds 0, 4, 8 and 12 deleted their notes, so 12 notes remain for each tab, 36 in all.
  const kept = Array.from({ length: 16 }, (_, i) => i).filter((i) => i % 4 !== 0);
  const expected = [0, 1, 2].flatMap((t) => kept.map((i) => `${t}-${i}`)).toSorted();
  for (const tab of tabs) {
    await expect.poll(() => notes(tab)).toEqual(expected);
    await expect.poll(() => stored(tab)).toEqual(expected);
  }
});

test('a tab that closes right after typing loses nothing, and another one takes over', async () => {
  const one = await openInBrowser();
  const two = await anotherTab(one);
  await note(two, 'last words');
  // `note` only requests saving, so the tab flushes before it closes: afterwards its page can run
  // no more code.
  await two.evaluate(() => QZ.store.flush());
  await two.close();
  await note(one, 'goes on');
  await expect.poll(() => stored(one)).toEqual(['goes on', 'last words']);
  expect(await leads(one)).toBe(true);
});

test('the last prices that a tab saw stay when it closes: the day is closed with them', async () => {
  const one = await openInBrowser();
  const two = await anotherTab(one);
  await two.keyboard.press('Shift');
  await expect.poll(() => leads(two)).toBe(true);
  await two.evaluate(() => {
    const doc = QZ.engine.get();
    if (doc) doc.live = { d: '2026-01-05', prices: { AAPL: 200 }, ts: Date.now(), fx: null, btcPx: null, fxs: null };
    QZ.store.saveNow();
  });
  await two.close();
  await expect.poll(() => one.evaluate(() => QZ.engine.get()?.live?.prices)).toEqual({ AAPL: 200 });
});

test('what is typed while the leading tab hangs is kept, even when its own tab closes', async () => {
  const one = await openInBrowser();
  const two = await anotherTab(one);
  await one.keyboard.press('Shift');
  await expect.poll(() => leads(one)).toBe(true);
  // Not awaited here, because the promise settles only after the two seconds. The steps in the
  // other tab have to run while this one is stuck.
  const hanging = one.evaluate(() => {
    const end = Date.now() + 2000;
    // A busy loop blocks the page's thread, so this tab handles no timers or messages until it
    // ends.
    while (Date.now() < end);
  });
  await note(two, 'meanwhile');
  expect(
    await two.evaluate(() => {
      const op = QZ.engine.addOp({ d: '2026-01-05', type: 'note', note: 'deleted after the clock was put back' });
      QZ.store.saveNow();
      const now = Date.now();
      // The clock now stands one hour back (3,600,000 ms), so the removal sees an earlier time
      // than the addition did. Ordering the two by the clock alone would bring the note back.
      Date.now = () => now - 3_600_000;
      QZ.engine.removeOp(op.id);
      return QZ.store.saveNow();
    }),
  ).toBe(true);
  await two.close();
  await hanging;
  await expect.poll(() => notes(one)).toEqual(['meanwhile']);
  await expect.poll(() => stored(one)).toEqual(['meanwhile']);
});

/**
 * Makes this tab the leader, which writes the diary's files, then creates a second portfolio and opens it there.
 * Returns the portfolio's id.
 */
async function anotherPortfolio(page: Page): Promise<string> {
  await page.keyboard.press('Shift');
  await expect.poll(() => leads(page)).toBe(true);
  return (await page.evaluate(() => QZ.pf.create('Second'))) ?? '';
}

test('two tabs may show two portfolios: operations are stored in their own, settings and alerts in both', async () => {
  const one = await openInBrowser();
  await warn(one, 'old');
  await note(one, 'main 1');
  const two = await anotherTab(one);
  const second = await anotherPortfolio(two);
  await note(two, 'second 1');
  await two.evaluate(() => {
    const doc = QZ.engine.get();
    if (doc) doc.settings.upColor = 'green';
    QZ.store.save();
  });
  // The file of the first portfolio was written when that portfolio was closed, and still has the old alert.
  await warn(two, 'new');

  // The lead moves to the tab that shows the first portfolio. 'second 2' therefore comes from a
  // tab that needn't lead, and belongs to a portfolio that the other tab doesn't show.
  await one.keyboard.press('Shift');
  await note(one, 'main 2');
  await note(two, 'second 2');
  await expect.poll(() => inFile(one, 'main')).toEqual(['main 1', 'main 2']);
  await expect.poll(() => inFile(one, second)).toEqual(['second 1', 'second 2']);
  expect(await notes(one)).toEqual(['main 1', 'main 2']);
  expect(await one.evaluate(() => QZ.engine.get()?.settings.upColor)).toBe('green');
  for (const tab of [one, two]) expect(await tab.evaluate(() => QZ.engine.get()?.alerts)).toEqual([{ id: 'new' }]);

  await one.close();
  await two.keyboard.press('Shift');
  await note(two, 'second 3');
  await expect.poll(() => inFile(two, second)).toEqual(['second 1', 'second 2', 'second 3']);
  expect(await inFile(two, 'main')).toEqual(['main 1', 'main 2']);
});

test('a tab receives a very long change, and one in the file of a portfolio that was closed', async () => {
  const one = await openInBrowser();
  const two = await anotherTab(one);
  const long = 'x'.repeat(200_000);
  await two.keyboard.press('Shift');
  await expect.poll(() => leads(two)).toBe(true);
  await note(two, long);
  await expect.poll(async () => (await notes(one)).map((text) => text.length)).toEqual([200_000]);
  await note(two, `${long}y`);
  // Switches the portfolio right after the note was added, without waiting until it arrives in the
  // other tab. The note must still get there, although its portfolio is now closed here.
  await anotherPortfolio(two);
  await expect.poll(async () => (await notes(one)).map((text) => text.length)).toEqual([200_000, 200_001]);
  // `two` shows the second portfolio by now, so this renames one that is closed there but still
  // open in `one`.
  await two.evaluate(() => QZ.pf.rename('main', 'First'));
  await expect.poll(() => one.evaluate(() => QZ.engine.get()?.settings.portfolioName)).toBe('First');
});

/**
 * Adds notes that begin with `who` and removes some of them, while this tab keeps becoming the leader and rewriting the
 * whole file. Returns the remaining notes whose saving was confirmed.
 */
const confirm = (page: Page, who: string): Promise<string[]> =>
  page.evaluate(async (who) => {
    const confirmed: string[] = [];
    for (let i = 0; i < 12; i++) {
      const op = QZ.engine.addOp({ d: '2026-01-05', type: 'note', note: `${who}-${i}` });
      if (await QZ.app.afterDataChange()) confirmed.push(`${who}-${i}`);
      // Rounds 2, 6 and 10 remove their note again, so 9 of the 12 notes remain.
      if (i % 4 === 2) {
        QZ.engine.removeOp(op.id);
        if (await QZ.app.afterDataChange()) confirmed.pop();
      }
      // A key press makes this tab the leader, and leaving the app writes the whole file.
      dispatchEvent(new KeyboardEvent('keydown'));
      if (i % 2 === 1) QZ.store.saveNow();
    }
    return confirmed;
  }, who);

test('without locks, two tabs that confirm and write their files at the same moment lose and double nothing', async () => {
  const one = await openInBrowser();
  // Removes the browser's locks, which are also missing on a page without HTTPS.
  await one.context().addInitScript(() => Reflect.deleteProperty(Navigator.prototype, 'locks'));
  // An init script runs only when a page loads, so the open page needs a reload. The script
  // belongs to the whole context, so the tab opened below gets it, too.
  await one.reload();
  await one.waitForSelector('#view[data-view]');
  const two = await anotherTab(one);
  expect(await two.evaluate(() => 'locks' in navigator)).toBe(false);
  const confirmed = (await Promise.all([confirm(one, 'left'), confirm(two, 'right')])).flat().toSorted();
  // Each tab keeps 12 - 3 = 9 notes. The number is checked first, because the comparisons below
  // would also pass if few notes had been saved and confirmed.
  expect(confirmed).toHaveLength(18);
  for (const tab of [one, two]) await expect.poll(() => notes(tab)).toEqual(confirmed);
  await expect.poll(() => stored(one)).toEqual(confirmed);
  await two.close();
  // Reloads with the other tab closed, so the diary has to come from storage and not from the
  // memory of either page.
  await one.reload();
  await one.waitForSelector('#view[data-view]');
  expect(await notes(one)).toEqual(confirmed);
});
