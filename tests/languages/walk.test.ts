/** The languages with the longest words and the strangest letters, through every place of a small phone. */
import { test } from 'vitest';
import type { Namespace } from '../../src/foundation/qz';
import { open } from '../browser';
import { arrived, sideways } from '../whole/faults';
import { moveIn } from '../whole/lived-in';
import { enter, leave, placesOf } from '../whole/places';
import { spoiltLabels, untranslated } from './labels';

declare const QZ: Required<Namespace>;

/** The same in every language, although they are phrases too: a coin's name, and the timeframes on their buttons. */
const KEPT = ['Bitcoin', '1m', '5m', '15m', '1h', '4h'];

test.concurrent.for(['de', 'ka', 'hy', 'zh'])(
  'in %s every place speaks it, none scrolls sideways and no label is cut or broken',
  async (code, { expect, onTestFinished }) => {
    const page = await open({ width: 360, skin: 'standard', reducedMotion: true }, onTestFinished);
    await moveIn(page);
    await page.evaluate(async (lang) => {
      QZ.app.setLanguage(lang);
      await QZ.i18n.load(lang);
    }, code);

    const faults = new Map<string, string>();
    for (const place of await placesOf(page)) {
      await enter(page, place);
      await page.waitForFunction(arrived);
      await page.evaluate(() => document.fonts.ready);
      const found = await Promise.all([
        page.evaluate(sideways),
        page.evaluate(spoiltLabels),
        page.evaluate(untranslated, KEPT),
      ]);
      for (const fault of found.flat()) if (!faults.has(fault)) faults.set(fault, `${place.name}: ${fault}`);
      await leave(page);
    }
    expect([...faults.values()]).toEqual([]);
  },
);
