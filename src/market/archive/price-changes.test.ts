// @vitest-environment happy-dom
import { afterEach, expect, test } from 'vitest';
import { QZ } from '../../foundation/qz';
import { MINUTE, SECOND } from '../../foundation/time/durations';
import { getInstrumentQuote } from './price-changes';

const { app } = QZ;
afterEach(() => void Object.assign(QZ, { app }));

const MAIN = 'SP:SPX';
const OTHER = 'TVC:SPX';
const YAHOO = 'YF:^GSPC';

test.each([
  ['which answer together: that of the candles', OTHER, { [MAIN]: 2 * SECOND, [OTHER]: 0 }, OTHER],
  ['of which one has missed a turn: the same', OTHER, { [MAIN]: 30 * SECOND, [OTHER]: 0 }, OTHER],
  ['of which one isn’t asked any more: the newer one', OTHER, { [MAIN]: MINUTE, [OTHER]: 0 }, MAIN],
  ['with Yahoo, asked in a moment of silence', YAHOO, { [MAIN]: SECOND, [YAHOO]: 0 }, MAIN],
  ['with Yahoo, asked in a long silence', MAIN, { [MAIN]: 0, [YAHOO]: 2 * MINUTE }, YAHOO],
  ['with Yahoo alone', undefined, { [YAHOO]: 0 }, YAHOO],
])('an index takes its price from one of its data sources, %s', (_, via, heard, speaks) => {
  const now = Date.now();
  const tvq = Object.fromEntries(Object.entries(heard).map(([feed, at]) => [feed, { p: feed.length, ts: now + at }]));
  Object.assign(QZ, { app: { tvq } });
  const index = { key: `tv:${MAIN}`, src: 'tv', sym: MAIN, name: '', alt: [OTHER], yf: '^GSPC', via } as const;
  expect(getInstrumentQuote(index as never)?.p).toBe(speaks.length);
});
