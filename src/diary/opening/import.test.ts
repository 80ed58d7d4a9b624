import { describe, expect, it } from 'vitest';
import { computeDiaryOn, createClosedDay, createCoin, createDiary, createOperation } from '../fixture';
import { mergeImportedReports, type ImportResult, type ReportDay } from './import';
import type { Diary } from '../types';

function report(d: string, usd: number, fields: Partial<ReportDay> = {}): ReportDay {
  return { d, usd, pnl: 0, rub: usd * 90, btc: null, fx: 90.126, fxBuy: null, btcPx: null, ...fields };
}

function imported(doc: Diary, fields: Partial<ImportResult>): Diary {
  mergeImportedReports(doc, { days: [], assets: [], ...fields }, 1);
  return doc;
}

describe('importing reports', () => {
  it('starts the ledger at the last day with quantities', () => {
    const doc = imported(createDiary(), {
      days: [
        report('2024-03-01', 900, { assets: { BTC: { q: 1, p: 900 }, 'M:Трейдинг': { q: 1, p: 5 } } }),
        report('2024-03-02', 1000, { assets: { BTC: { q: 1, p: 1010 } } }),
        report('2024-03-03', 1100),
      ],
      assets: [
        { id: 'SOL', ticker: 'SOL', name: 'Solana', sym: 'SOLUSDT', cat: 'Альта', color: '#123456', kind: 'market' },
      ],
      report: [{ file: 'март.xlsx' }, { file: 'год.xlsx', summary: true }],
    });
    expect(doc.baseline).toMatchObject({ d: '2024-03-02', q: { BTC: 1 }, flow: 10 });
    expect(doc.days[0]?.assets).toEqual({ BTC: { q: 1, p: 900 } });
    expect(doc.assets.at(-1)).toMatchObject({ id: 'SOL', cat: 'Альта', archived: false });
    expect(doc.categories.map((one) => one.name)).toContain('Альта');
    expect(doc.importInfo).toEqual({ at: 1, files: ['март.xlsx'], from: '2024-03-01', to: '2024-03-03', days: 3 });
    expect(doc.settings.fxManual).toBe(90.13);
    expect(computeDiaryOn(doc, '2024-03-10').views.map((view) => view.usd)).toEqual([900, 1000, 1100]);
  });

  it('replaces days that are imported again, and days that the app closed up to the last imported one', () => {
    const doc = createDiary({
      days: [
        report('2024-02-29', 1),
        report('2024-03-01', 1),
        createClosedDay('2024-03-02', {}),
        createClosedDay('2024-03-03', {}),
      ],
    });
    imported(doc, { days: [report('2024-03-01', 5), report('2024-03-02', 6)] });
    expect(doc.days.map((day) => [day.d, day.usd])).toEqual([
      ['2024-02-29', 1],
      ['2024-03-01', 5],
      ['2024-03-02', 6],
      ['2024-03-03', undefined],
    ]);
  });

  it('takes planned shares only from the newest reports, and the first import clears those of other categories', () => {
    const doc = createDiary();
    const plans = () => doc.categories.map(({ name, plan }) => `${name} ${plan}`);
    Object.assign(doc.categories[2] ?? {}, { plan: 0.3 });
    imported(doc, { days: [report('2024-03-01', 1)], plan: { BTC: 0.6 }, subPlans: { BTC: { BTC: 1 } } });
    expect(plans()).toEqual(['Валютный фонд 0', 'BTC 0.6', 'ETH 0']);
    imported(doc, { days: [report('2024-01-01', 1, { fx: 50 })], plan: { BTC: 0.1 }, subPlans: { BTC: {} } });
    imported(doc, { days: [report('2024-03-02', 1, { fx: 95 })], plan: { ETH: 0.2 }, subPlans: { ETH: {} } });
    expect(plans()).toEqual(['Валютный фонд 0', 'BTC 0.6', 'ETH 0.2']);
    expect([doc.subPlans, doc.settings.fxManual]).toEqual([{ BTC: { BTC: 1 }, ETH: {} }, 95]);
  });

  it.each([
    ['the number of a new diary', {}, 95],
    ['the rate of an earlier report', { fxManual: 90.13 }, 95],
    ['a rate that somebody typed', { fxManual: 84 }, 84],
    ['one that somebody chose to count by', { fxMode: 'manual', fxManual: 90.13 } as const, 90.13],
  ])('replaces the manual ruble rate only if the user did not choose it: %s', (_, settings, expected) => {
    const doc = createDiary({ days: [report('2024-03-01', 1)] });
    Object.assign(doc.settings, settings);
    imported(doc, { days: [report('2024-03-02', 1, { fx: 95 })] });
    expect(doc.settings.fxManual).toBe(expected);
  });

  it('uses the current names of renamed categories', () => {
    const doc = createDiary({ catAlias: { Крипта: 'BTC', Монеты: 'BTC' } });
    const given = {
      days: [report('2024-03-01', 30, { cats: { Крипта: 10, Монеты: 20 } })],
      plan: { Крипта: 0.1, Монеты: 0.2 },
    };
    imported(doc, given);
    expect(doc.days[0]?.cats).toEqual({ BTC: 30 });
    expect(doc.categories.find((one) => one.name === 'BTC')?.plan).toBeCloseTo(0.3, 12);
  });

  it('adds a note only once if it is imported twice', () => {
    const doc = createDiary();
    const notes = [{ d: '2024-03-01', text: 'Купил' }];
    imported(imported(doc, { notes }), { notes });
    expect(doc.ops).toMatchObject([{ type: 'note', d: '2024-03-01', note: 'Купил', imported: true }]);
  });

  it('converts categories that an earlier version stored as assets', () => {
    const doc = createDiary({
      assets: [createCoin('BTC'), createCoin('M:Трейдинг'), createCoin('USDT', { kind: 'cash' })],
      ops: [
        createOperation('2024-03-01', 'valuation', { asset: 'M:Трейдинг', value: 50 }),
        createOperation('2024-03-01', 'buy', { asset: 'M:Трейдинг', qty: 5, note: 'Первая' }),
        createOperation('2024-03-01', 'transfer', { asset: 'USDT', qty: 5, toAsset: 'M:Трейдинг' }),
        createOperation('2024-03-01', 'transfer', { asset: 'BTC', qty: 5, toAsset: 'M:Трейдинг' }),
      ],
      needsReimport: true,
    });
    imported(doc, {});
    const fund = 'Валютный фонд';
    expect(doc.assets.map((asset) => asset.id)).toEqual(['BTC', 'USDT']);
    expect(doc.ops.map(({ id: _, d: __, t: ___, ...rest }) => rest)).toEqual([
      { type: 'valuation', cat: 'Трейдинг', value: 50 },
      { type: 'note', qty: 5, note: 'Первая · операция с «Трейдинг» из версии 1.0' },
      { type: 'realloc', fromCat: fund, toCat: 'Трейдинг', value: 5 },
      { type: 'realloc', fromCat: fund, toCat: 'Трейдинг', value: 5, asset: 'BTC', qty: 5 },
    ]);
    expect(doc.needsReimport).toBeUndefined();
  });
});
