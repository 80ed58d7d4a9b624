/** The time to open a combined portfolio of three ten-year portfolios. */
import { createEmptyDiary } from '../../src/diary/document/document';
import { NO_BITCOIN_AND_USDC_PRICES } from '../../src/diary/rates/market-snapshot';
import { migrateDiary } from '../../src/diary/opening/migrate';
import { buildCombinedPortfolio } from '../../src/diary/combined/build-portfolio';
import type { Diary } from '../../src/diary/types';
import { computeDiary } from '../../src/diary/days/compute-diary';
import { createLongHistory } from '../long-history';
import { getLastMedian, measure } from '../measure';

/**
 * Kept as text, so that every opening parses a new document; `migrateDiary` changes the one it is
 * given.
 */
const file = JSON.stringify(createLongHistory());

function openDiary(): Diary {
  const doc = JSON.parse(file) as Diary;
  migrateDiary(doc);
  return doc;
}

const sum = createEmptyDiary();
sum.settings.pfKind = 'sum';
// `openDiary` takes no argument, so all three members are copies of the same history.
sum.sum = { members: ['a', 'b', 'c'], created: 0 };

await measure('a portfolio of ten years opens', () => computeDiary(openDiary(), NO_BITCOIN_AND_USDC_PRICES));
/**
 * The limit below is 8 times this: about 3 for opening the members, the rest for combining and
 * computing them. If one takes 100 ms, the sum may take 800 ms.
 */
const one = getLastMedian();
await measure(
  'a sum of three of them opens',
  () => computeDiary(buildCombinedPortfolio(sum, openDiary), NO_BITCOIN_AND_USDC_PRICES),
  {
    limitHere: 8 * one,
  },
);
