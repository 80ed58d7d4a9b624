/**
 * Every change that the app has confirmed as saved must survive when the browser is killed, even if the portfolios are
 * too large for `localStorage`.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, inject, onTestFinished, test } from 'vitest';
import type { Page } from 'playwright-core';
import type { Namespace } from '../../src/foundation/qz';
import { launch } from './killable';

declare const QZ: Required<Namespace>;

test('three large portfolios open, switch and save, and a kill right after the answer loses nothing', async () => {
  const profile = mkdtempSync(join(tmpdir(), 'jovimar-killed-'));
  let { page, kill } = await launch(profile, `${inject('address')}/#settings`);
  onTestFinished(async () => {
    await kill();
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
  });

  const confirmed = await page.evaluate(async () => {
    // The diary has as many operations as after ten years of use, which don't fit into `localStorage`. All have today's
    // date, because computing closed days would take seconds.
    const db = QZ.engine.newDb();
    const d = QZ.util.today();
    const long = 'n'.repeat(500);
    db.ops = Array.from({ length: 10_000 }, (_, i) => ({ id: `op${i}`, d, t: 0, type: 'note', note: long }));
    await QZ.pf.restoreSet({ db, portfolios: ['p1', 'p2'].map((id) => ({ id, name: id, db })) });
    const enter = (note: string): Promise<boolean> => {
      QZ.engine.addOp({ d, type: 'note', note });
      return QZ.app.afterDataChange();
    };
    return [await enter('first'), QZ.pf.switchTo('p1'), await enter('second')];
  });
  await kill();
  expect(confirmed).toEqual([true, true, true]);

  ({ page, kill } = await launch(profile, `${inject('address')}/#settings`));
  const found = await page.evaluate(() =>
    [QZ.engine.get(), ...QZ.pf.others().map(({ db }) => db)].map((doc) => [
      doc?.pfId,
      doc?.ops.length,
      doc?.ops.find(({ note = '' }) => note.length < 10)?.note ?? null,
    ]),
  );
  expect(found).toEqual([
    ['p1', 10_001, 'second'],
    ['main', 10_001, 'first'],
    ['p2', 10_000, null],
  ]);
});

test('a kill while the change notes are merged into the file loses and doubles none of them', async () => {
  const profile = mkdtempSync(join(tmpdir(), 'jovimar-killed-'));
  let kill: (() => Promise<void>) | undefined;
  onTestFinished(async () => {
    await kill?.();
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
  });
  const start = async (): Promise<Page> => {
    const started = await launch(profile, `${inject('address')}/#settings`);
    ({ kill } = started);
    return started.page;
  };

  const confirmed: string[] = [];
  for (const [round, ms] of [0, 3, 15, 60].entries()) {
    const page = await start();
    await page.evaluate(async (round) => {
      // The first text is long, so that the kill can happen during a write.
      const long = round === 0 ? ['x'.repeat(8_000_000)] : [];
      for (const note of [...long, ...[0, 1, 2].map((i) => `${round}-${i}`)]) {
        QZ.engine.addOp({ d: QZ.util.today(), type: 'note', note });
        await QZ.app.afterDataChange();
      }
    }, round);
    confirmed.push(...[0, 1, 2].map((i) => `${round}-${i}`));
    await page.evaluate(() => void QZ.store.saveNow());
    await new Promise((done) => {
      setTimeout(done, ms);
    });
    await kill?.();
  }
  const found = await (await start()).evaluate(() => QZ.engine.get()?.ops.map(({ note = '' }) => note.slice(0, 9)));
  expect(found).toEqual(['x'.repeat(9), ...confirmed]);
});
