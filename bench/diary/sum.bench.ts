/** The time to open a combined portfolio of three ten-year portfolios. */
import { newDb } from '../../src/diary/document/document';
import { EMPTY_MARKET_SNAPSHOT } from '../../src/diary/rates/market-snapshot';
import { migrate } from '../../src/diary/opening/migrate';
import { build } from '../../src/diary/combined/build-portfolio';
import type { Diary } from '../../src/diary/types';
import { computeDiary } from '../../src/diary/days/compute-diary';
import { longHistory } from '../history';
import { lastMedian, measure } from '../measure';

const file = JSON.stringify(longHistory());

function opened(): Diary {
  const doc = JSON.parse(file) as Diary;
  migrate(doc);
  return doc;
}

const sum = newDb();
sum.settings.pfKind = 'sum';
sum.sum = { members: ['a', 'b', 'c'], created: 0 };

await measure('a portfolio of ten years opens', () => computeDiary(opened(), EMPTY_MARKET_SNAPSHOT));
const one = lastMedian();
await measure('a sum of three of them opens', () => computeDiary(build(sum, opened), EMPTY_MARKET_SNAPSHOT), {
  limitHere: 8 * one,
});
