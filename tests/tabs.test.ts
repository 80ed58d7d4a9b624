/** Two tabs of one browser keep one diary. */
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { Namespace } from '../src/foundation/qz';
import { open } from './browser';

declare const QZ: Required<Namespace>;

/** The diary is open as soon as the app has started. */
async function started(page: Page): Promise<Page> {
  await page.evaluate(async () => {
    // The app may have opened the diary already. Loading it again would replace the document that
    // the engine holds, so this returns early.
    if (QZ.engine.get()) return;
    // `open` has to finish before `load` is called. If `load` finds no diary, a new one is
    // created.
    await QZ.store.open();
    QZ.engine.set(QZ.store.load() ?? QZ.engine.newDb());
  });
  return page;
}

async function anotherTab(page: Page): Promise<Page> {
  const tab = await page.context().newPage();
  await tab.goto(page.url());
  return started(tab);
}

const note = (page: Page, text: string): Promise<void> => page.evaluate((text) => {
  QZ.engine.addOp({ d: '2026-01-05', type: 'note', note: text });
  QZ.store.save();
}, text);
const notes = (page: Page): Promise<string[]> => page.evaluate(() => (QZ.engine.get()?.ops ?? []).map((op) => op.note ?? '').toSorted());
const stored = (page: Page): Promise<string[]> => page.evaluate(() => {
  // Reads the stored text directly and not the engine's copy, so it shows what was really saved. A
  // missing entry counts as a diary without operations.
  const doc = JSON.parse(localStorage.getItem('qz-diary-db') ?? '{"ops":[]}') as { ops: { note: string }[] };
  return doc.ops.map((op) => op.note).toSorted();
});
const leads = (page: Page): Promise<boolean> => page.evaluate(() => QZ.store.leads());

test('what is typed in either tab reaches the other one and the file', async () => {
  const one = await started(await open());
  await note(one, 'one');
  const two = await anotherTab(one);
  expect(await notes(two)).toEqual(['one']);

  // Both tabs save at the same time, so a tab that simply overwrote the stored diary would lose
  // the other's note.
  await Promise.all([note(one, 'left'), note(two, 'right')]);
  for (const tab of [one, two]) {
    await expect.poll(() => notes(tab)).toEqual(['left', 'one', 'right']);
    await expect.poll(() => stored(tab)).toEqual(['left', 'one', 'right']);
  }
  expect([await leads(one), await leads(two)].toSorted()).toEqual([false, true]);
});
