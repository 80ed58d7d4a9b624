/** Whatever was confirmed is there after a kill, with portfolios of which the local storage couldn't hold one. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, inject, onTestFinished, test } from 'vitest';
import { longHistory } from '../../bench/history';
import type { Diary } from '../../src/diary/types';
import type { Namespace } from '../../src/foundation/qz';
import { launch } from './killable';

declare const QZ: Required<Namespace>;

/** As many operations and as many bytes as ten years have, without the closed days that take seconds to derive. */
function longDiary(): string {
  const doc = longHistory();
  const note = 'n'.repeat(JSON.stringify(doc.days).length / doc.ops.length);
  return JSON.stringify({
    ...doc,
    days: [],
    ops: doc.ops.map(({ id, d, t }) => ({ id, d, t, type: 'note', note: note + note.slice(0, 80) })),
  });
}

test('three long histories open, switch and save, and a kill right after the answer loses nothing', async () => {
  const profile = mkdtempSync(join(tmpdir(), 'jovimar-killed-'));
  let { page, kill } = await launch(profile, `${inject('address')}/#settings`);
  onTestFinished(async () => {
    await kill();
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
  });

  const confirmed = await page.evaluate(async (text) => {
    const db = JSON.parse(text) as Diary;
    await QZ.pf.restoreSet({ db, portfolios: ['p1', 'p2'].map((id) => ({ id, name: id, db })) });
    const enter = (note: string): Promise<boolean> => {
      QZ.engine.addOp({ d: '2024-01-05', type: 'note', note });
      return QZ.app.afterDataChange();
    };
    return [await enter('first'), QZ.pf.switchTo('p1'), await enter('second')];
  }, longDiary());
  await kill();
  expect(confirmed).toEqual([true, true, true]);

  ({ page, kill } = await launch(profile, `${inject('address')}/#settings`));
  const found = await page.evaluate(() =>
    [QZ.engine.get(), ...QZ.pf.others().map(({ db }) => db)].map((doc) => [
      doc?.pfId,
      doc?.ops.length,
      doc?.ops.find(({ id }) => !/^op\d+$/.test(id))?.note ?? null,
    ]),
  );
  expect(found).toEqual([
    ['p1', 10_001, 'second'],
    ['main', 10_001, 'first'],
    ['p2', 10_000, null],
  ]);
}, 180_000);
