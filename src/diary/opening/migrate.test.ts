import { describe, expect, it } from 'vitest';
import { createEmptyDiary } from '../document/document';
import { createClosedDay, createCoin, createOperation } from '../fixture';
import { migrateDiary } from './migrate';
import { getMomentAtTimeOfDay } from '../document/moments';
import type { Diary, Operation } from '../types';

/** Parses and migrates a stored document of any version. */
function opened(stored: object): Diary {
  const doc = JSON.parse(JSON.stringify(stored)) as Diary;
  migrateDiary(doc);
  return doc;
}

const settings = (fields: object) =>
  opened({ ...createEmptyDiary(), settings: { ...createEmptyDiary().settings, ...fields } }).settings;

const linked = (api: unknown) =>
  opened({ ...createEmptyDiary(), settings: { ...createEmptyDiary().settings, pfKind: 'api' }, api });

const at = (time: string) => getMomentAtTimeOfDay('2024-03-01', time);
const one = (fields: Partial<Operation>) => ({ ...createOperation('2024-03-01', 'buy'), ...fields });
const compose = (cat: string, fields: Partial<Operation> = {}) =>
  createOperation('2024-03-01', 'compose', { cat, ...fields });

describe('opening a stored diary', () => {
  it('leaves a new diary as it is, and changes nothing the second time', () => {
    const doc = opened(createEmptyDiary());
    expect(doc.categories).toEqual([{ name: 'Валютный фонд', plan: 0, color: '#26A17B', fund: true }]);
    expect(doc.settings).toMatchObject({
      setup: 'new',
      skin: 'standard',
      m180time: true,
      m180bot: true,
      m181t: true,
      periodAnalytics: 'YTD',
    });
    expect(opened(doc)).toEqual(doc);
  });

  it('turns a portfolio that has lost its account connection into an ordinary one', () => {
    expect(linked({ ex: 'okx' })).toMatchObject({ settings: { pfKind: 'api' }, api: { ex: 'okx' } });
    for (const lost of ['okx', null]) {
      const doc = linked(lost);
      expect([doc.settings.pfKind, doc.api]).toEqual([undefined, undefined]);
    }
  });

  it('keeps an account’s corrections in a combined portfolio, and converts them to income or losses in an ordinary one', () => {
    const ops = [{ ...createOperation('2024-03-01', 'adjust', { asset: 'USDT', value: 5 }), api: 'adjust' }];
    const types = [{ sum: { members: [] } }, {}].map((of) =>
      opened({ ...createEmptyDiary(), ...of, ops }).ops.map(({ type }) => type),
    );
    expect(types).toEqual([['adjust'], ['income']]);
  });

  it('keeps unknown keys', () => {
    const doc = opened({
      ...createEmptyDiary(),
      later: { made: 'by a newer version' },
      ops: [{ ...createOperation('2024-03-01', 'buy'), later: 1 }],
      settings: { paper: { cash: 5 } },
      baseline: { d: '2024-03-01', flow: 0, later: 2 },
    });
    expect(doc).toMatchObject({
      later: { made: 'by a newer version' },
      settings: { paper: { cash: 5 }, pollSec: 5 },
      baseline: { later: 2, q: {}, alloc: {} },
    });
    expect(doc.ops[0]).toMatchObject({ later: 1 });
  });

  it.each<[name: string, stored: object, expected: object]>([
    [
      'lists that are none',
      { ops: null, days: {}, assets: 'x', stakes: null, alerts: 5 },
      { ops: [], days: [], assets: [], stakes: [], alerts: [] },
    ],
    [
      'holes in lists, and operations of no day',
      { ops: [null, { id: 'a', d: 7 }, { id: 'b', d: '2024-03-01' }, { id: 'c' }], days: [7] },
      { ops: [{ id: 'b' }], days: [] },
    ],
    [
      'records that are none',
      { subPlans: null, catAlias: [], baseline: 'x', live: [], settings: null },
      { subPlans: {}, catAlias: {}, baseline: null, live: null, settings: { pollSec: 5 } },
    ],
    ['no categories', { categories: [] }, { categories: [{ name: 'Валютный фонд', fund: true }] }],
    [
      'categories from before their flags',
      {
        categories: [
          { name: 'Валютный фонд', fund: null },
          { name: 'Трейдинг' },
          { name: 'Торговый бот', manual: false },
          { name: 'Альта' },
        ],
      },
      {
        categories: [
          { name: 'Валютный фонд', fund: true },
          { name: 'Трейдинг', manual: true },
          { name: 'Торговый бот', manual: false },
          { name: 'Альта' },
        ],
      },
    ],
  ])('repairs %s', (_, stored, expected) => {
    expect(opened({ ...createEmptyDiary(), ...stored })).toMatchObject(expected);
  });

  it.each([
    ['filled', { assets: [createCoin('BTC')] }, 'done'],
    ['empty', {}, 'new'],
  ])('sets the setup state of an older diary that is %s', (_, fields, setup) => {
    expect(opened({ ...createEmptyDiary(), ...fields, settings: { lang: 'ru' } }).settings.setup).toBe(setup);
  });

  it.each([
    [['usd', 'RUB', 'RUB', 'EUR'], 'BTC', ['RUB', 'EUR', 'BTC']],
    [['usd'], 'USD', ['USD']],
    [null, 'RUB', ['USD', 'RUB', 'BTC']],
    [[], 'KZT', ['USD', 'RUB', 'BTC', 'KZT']],
  ])('cleans up the currency list %j with the display currency %s', (curList, displayCur, expected) => {
    expect(settings({ curList, displayCur }).curList).toEqual(expected);
  });

  it('adds missing times to operations once, and moves a typed time to the end of its minute', () => {
    const ops = [
      one({ t: at('14:05') + 7000 }),
      one({ t: at('00:00'), type: 'note', imported: true }),
      one({ t: at('09:30'), time: '09:30' }),
      one({ t: at('09:30') + 5, time: '09:30' }),
      one({ t: getMomentAtTimeOfDay('2024-03-02', '10:00') }),
    ];
    const doc = opened({ ...createEmptyDiary(), ops });
    expect(doc.ops.map(({ time, t }) => [time, t - at('00:00')])).toEqual([
      ['14:05', at('14:05') + 7000 - at('00:00')],
      [undefined, 0],
      ['09:30', at('09:30') + 59_999 - at('00:00')],
      ['09:30', at('09:30') + 5 - at('00:00')],
      [undefined, getMomentAtTimeOfDay('2024-03-02', '10:00') - at('00:00')],
    ]);
    delete doc.ops[0]?.time;
    expect(opened(doc).ops).toEqual(doc.ops);
  });

  it('counts the result of a trading bot as income', () => {
    const doc = opened({
      ...createEmptyDiary(),
      ops: [compose('Мой БОТ'), compose('Альта'), compose('bot', { source: 'ext' }), compose('bot', { auto: true })],
    });
    expect(doc.ops.map(({ source, m180 }) => [source, m180])).toEqual([
      ['income', 'fund'],
      [undefined, undefined],
      ['ext', undefined],
      [undefined, undefined],
    ]);
  });

  it('converts the compositions and the last report of schema 2 to operations and a baseline', () => {
    const doc = opened({
      ...createEmptyDiary(),
      schema: 2,
      assets: [createCoin('USDT', { kind: 'cash', cat: 'Валютный фонд' }), createCoin('ETH', { cat: 'Альта' })],
      categories: [
        { name: 'Валютный фонд', fund: true },
        {
          name: 'Альта',
          partsHist: [
            {
              d: '2024-03-04',
              parts: [
                { asset: 'ETH', q: 2 },
                { asset: 'ETH', q: 1 },
                { asset: 'BTC', q: 0 },
              ],
              ref: { ETH: 10 },
            },
            { d: '2024-03-05', parts: [] },
          ],
        },
      ],
      days: [
        {
          d: '2024-03-02',
          src: 'excel',
          usd: 600,
          cats: { Трейдинг: 200 },
          assets: { USDT: { q: 500, p: 1 }, ETH: { q: 11, p: 10 }, BTC: { q: 0, p: 5 } },
        },
        createClosedDay('2024-03-03', { ETH: 11 }),
      ],
    });
    expect(doc).toMatchObject({
      schema: 3,
      ops: [
        {
          d: '2024-03-04',
          type: 'compose',
          cat: 'Альта',
          parts: { ETH: 3 },
          keepValue: true,
          prices: { ETH: 10 },
          source: 'fund',
          auto: true,
        },
      ],
      // The sub-account's 200 dollars are part of the 500 USDT. The holdings are worth 610 dollars, 10 more than the
      // report's total.
      baseline: {
        d: '2024-03-02',
        q: { USDT: 500, ETH: 11, BTC: 0 },
        flow: 10,
        alloc: { 'Валютный фонд': { a: { USDT: 300 } }, Трейдинг: { a: { USDT: 200 } }, Альта: { a: { ETH: 11 } } },
      },
    });
    expect(doc.categories).toContainEqual(expect.objectContaining({ name: 'Трейдинг', manual: true }));
    expect(JSON.stringify(doc)).not.toContain('partsHist');
  });

  it.each([
    [null, true],
    [0, true],
    [1, true],
    [undefined, undefined],
    [3, undefined],
  ])('marks whether the reports of schema %s must be imported again: %s', (schema, expected) => {
    expect(opened({ ...createEmptyDiary(), schema })).toMatchObject({
      schema: 3,
      ...(expected && { needsReimport: true }),
    });
    expect(opened({ ...createEmptyDiary(), schema }).needsReimport).toBe(expected);
  });
});
