/** Opening a portfolio that adds up three of ten years each: reading them, and putting them together. */
import { newDb } from '../../src/diary/document/document';
import { NO_MARKET } from '../../src/diary/rates/market-now';
import { migrate } from '../../src/diary/opening/migrate';
import { build } from '../../src/diary/sum/build';
import type { Diary } from '../../src/diary/types';
import { rebuildBook } from '../../src/diary/days/rebuild';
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

await measure('a portfolio of ten years opens', () => rebuildBook(opened(), NO_MARKET));
const one = lastMedian();
await measure('a sum of three of them opens', () => rebuildBook(build(sum, opened), NO_MARKET), { limitHere: 8 * one });
