import { expect, test } from 'vitest';
import { NEVER_HEARD } from '../../diary/days/known';
import type { DayRecord, Diary } from '../../diary/types';
import { dayNow } from '../../foundation/time/days';
import { mergeDocuments } from './document';
import { withDoubts } from './doubted-closes';
import { copyOf, doc as diary } from './fixture';
import { withLastWord } from './last-word';

const SHARE = { id: 'SBER', source: 'tv', tv: 'MOEX:SBER', cur: 'RUB' };
const day = (prices: Record<string, number>, more: Partial<DayRecord> = {}): DayRecord => ({
  d: '2026-03-02',
  src: 'auto',
  assets: Object.fromEntries(Object.entries(prices).map(([id, p]) => [id, { p }])),
  ...(prices['BTC'] && { btcPx: prices['BTC'] }),
  ...more,
});

/** What both agreed on, this device's, the account's, and the day that comes of them. */
const doc = (day: DayRecord | null) => ({ assets: [SHARE], days: day ? [day] : [] });

test.each<[string, DayRecord | null, DayRecord, DayRecord, DayRecord]>([
  [
    'a close before what was seen, any price before none, and of two equals the account’s',
    null,
    day({ BTC: 5, ETH: 2, SOL: 7, TON: 1 }, { awaits: ['ETH', 'TON'] }),
    day({ BTC: 4, ETH: 3, TON: 2 }, { awaits: ['BTC', 'TON'] }),
    day({ BTC: 5, ETH: 3, TON: 2, SOL: 7 }, { awaits: ['TON'] }),
  ],
  [
    'what the exchangers said before a reckoned rate; a rouble share keeps its price in roubles',
    null,
    day({ BTC: 5 }, { fx: 100, fxBuy: 101 }),
    day({ SBER: 3 }, { fx: 50 }),
    day({ SBER: 1.5, BTC: 5 }, { fx: 100, fxBuy: 101 }),
  ],
  [
    'of reckoned rates that which the exchangers’ word was nearer to',
    null,
    day({ SBER: 2 }, { fx: 60, fxAway: { RUB: 2 } }),
    day({ SBER: 3 }, { fx: 50, fxAway: { RUB: 9 } }),
    day({ SBER: 2.5 }, { fx: 60, fxAway: { RUB: 2 } }),
  ],
  [
    'a correction of what both had agreed on, on whichever side',
    day({ BTC: 5, ETH: 2 }),
    day({ BTC: 6, ETH: 2 }),
    day({ BTC: 5, ETH: 3 }),
    day({ ETH: 3, BTC: 6 }),
  ],
])('of one day that two devices closed: %s', (_, base, local, remote, expected) => {
  const merged = mergeDocuments(doc(base), doc(local), doc(remote));
  expect(merged['days']).toEqual([expected]);
});

const holding = (...days: DayRecord[]) => diary('main', { assets: [SHARE, { id: 'BTC' }], days });

test('of a copy that an earlier version wrote, the shares’ closes that are new here are doubted, once', () => {
  const [old, next] = [day({ SBER: 2, BTC: 5 }), { ...day({ SBER: 3, BTC: 6 }), d: '2026-03-03' }];
  const report = { ...next, d: '2026-03-04', src: 'excel' };
  const [here, copy] = [
    () => copyOf(holding(old)),
    copyOf(holding(old, next, report), diary('other', { days: [next] })),
  ];
  const doubted = new Map<string, number>();
  expect(withDoubts({ ...copy, closes: 'graded' }, here, { rev: 7, taken: 6 }, doubted)).toMatchObject(copy);
  for (let tries = 0; tries < 2; tries++)
    expect(withDoubts(copy, here, { rev: 7, taken: 6 }, doubted).db.days).toEqual([
      old,
      { ...next, awaits: ['SBER'] },
      report,
    ]);
  expect(withDoubts(copy, here, { rev: 8, taken: 7 }, doubted)).toBe(copy);
  expect(copy.db.days[1]).not.toHaveProperty('awaits');
});

test('the same with closes that are here as well, where nobody has looked them up and the mark came from another portfolio', () => {
  const marked = { ...holding(day({ SBER: 2 })), settings: { closesGraded: true } } as Diary;
  const told = (here: Diary) => withDoubts(copyOf(marked), () => copyOf(here), { rev: 7, taken: 6 }, new Map());
  expect(told(holding(day({ SBER: 2 }))).db.days[0]).toHaveProperty('awaits', ['SBER']);
  expect(told(marked).db.days[0]).not.toHaveProperty('awaits');
});

test('the same with a rate of a day on which it hadn’t heard the exchangers, where they count', () => {
  const days = [day({}, { fx: 76 }), { ...day({}, { fx: 77 }), d: '2026-03-03' }, day({}, { fx: 78, fxBuy: 79 })];
  const copy = copyOf(diary('main', { days, settings: { fxMode: 'bestchange' } }));
  const here = () => copyOf(holding(day({}, { fx: 76 })));
  const told = withDoubts(copy, here, { rev: 7, taken: 6 }, new Map()).db.days as DayRecord[];
  expect(told.map(({ fxAway }) => fxAway)).toEqual([undefined, { RUB: NEVER_HEARD }, undefined]);
});

test('our close is doubted, too, where that version’s merge put it beside another rate', () => {
  const here = {
    ...holding(day({ SBER: 2, AAPL: 3 }, { fx: 80, fxBuy: 81 })),
    settings: { closesGraded: true },
  } as Diary;
  here.assets.push({ ...SHARE, id: 'AAPL', cur: 'USD' } as Diary['assets'][number]);
  const mixed = { ...here, days: [{ ...here.days[0], fx: 78, fxBuy: null }] } as Diary;
  const told = withDoubts(copyOf(mixed), () => copyOf(here), { rev: 7, taken: 6 }, new Map());
  expect(told.db.days[0]?.awaits).toEqual(['SBER']);
});

const heardOn = (day: string, heard = {}) =>
  diary('main', { settings: { fxMode: 'bestchange', fxBest: { at: 5, day, sell: { rate: 80 } }, heard } });

test('the exchangers’ last word in such a copy stays with its day, once that is over and nobody has told of it', () => {
  const told = (copy: object, here = heardOn('2026-03-05')) =>
    withLastWord({ ...copyOf(heardOn('2026-03-02')), ...copy }, () => copyOf(here)).db.settings.heard;
  expect(told({})).toEqual({ '2026-03-02': { RUB: { rate: 80 } } });
  expect(told({ closes: 'graded' })).toEqual({});
  expect(told({}, heardOn('2026-03-05', { '2026-03-02': { RUB: { rate: 81 } } }))).toEqual({});
  expect(told({ db: heardOn(dayNow()) })).toEqual({});
});
