import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { engine } from '../../diary/engine';
import type { ImportResult } from '../../diary/opening/import';
import type { Diary } from '../../diary/types';
import { removeLocalItem } from '../../foundation/storage/local-storage';
import { state } from '../state';
import { importBundledHistoryOrMigrate } from './prepare-diary';

const day = (d: string, usd: number): ImportResult['days'][number] => ({ d, usd, pnl: 0, cats: { Альта: usd } });
const SHIPPED: ImportResult = {
  days: [day('2025-11-30', 100), day('2025-12-31', 110), day('2026-01-31', 120)],
  assets: [],
  notes: [
    { d: '2025-12-01', text: 'old' },
    { d: '2026-01-31', text: 'new' },
  ],
  report: [
    { file: 'a', month: '2025-12' },
    { file: 'b', month: '2026-01' },
  ],
};

function open(change: (doc: Diary) => void = () => {}): Diary {
  const doc = engine.newDb();
  change(doc);
  return engine.set(doc) as Diary;
}

const ship = (answer: Response | Error): void => {
  vi.stubGlobal(
    'fetch',
    vi.fn(async () => {
      if (answer instanceof Error) throw answer;
      return answer.clone();
    }),
  );
};
const days = (doc: Diary): string[] => doc.days.map(({ d }) => d);

beforeEach(() => {
  vi.useFakeTimers();
  removeLocalItem('qz-preload');
  state.firstRunToast = null;
  ship(Response.json(SHIPPED));
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('an empty diary gets the bundled history, once per device', async () => {
  const doc = open((empty) => empty.ops.push({ id: 'n', d: '2026-01-01', t: 1, type: 'note', note: 'hello' }));
  await importBundledHistoryOrMigrate();
  expect(days(doc)).toEqual(['2025-11-30', '2025-12-31', '2026-01-31']);
  expect(doc.settings.setup).toBe('done');
  expect(state.firstRunToast).toContain('30.11.25 — 31.01.26');

  const emptied = open();
  await importBundledHistoryOrMigrate();
  expect(days(emptied)).toEqual([]);
});

test('a diary with imported reports gets only the older part of the bundled history, once per version', async () => {
  const doc = open((old) => {
    old.days.push({ ...day('2026-01-31', 500), src: 'excel' });
  });
  ship(new Error('offline'));
  await importBundledHistoryOrMigrate();
  expect(doc.settings.preloadSeen).toBeUndefined();

  ship(Response.json(SHIPPED));
  await importBundledHistoryOrMigrate();
  expect(days(doc)).toEqual(['2025-11-30', '2025-12-31', '2026-01-31']);
  expect(doc.days.at(-1)?.usd).toBe(500);
  expect(doc.ops.map(({ note }) => note)).toEqual(['old']);
  expect(doc.settings.preloadSeen).toBe(state.version);

  await importBundledHistoryOrMigrate();
  expect(fetch).toHaveBeenCalledTimes(1);
});

test('only the first portfolio gets the bundled history', async () => {
  const doc = open((second) => {
    second.pfId = 'second';
  });
  await importBundledHistoryOrMigrate();
  expect([days(doc), vi.mocked(fetch).mock.calls.length]).toEqual([[], 0]);
});

test('a diary of the oldest format gets back its stablecoins from categories that were stored as assets', async () => {
  ship(new Response('', { status: 404 }));
  const doc = open();
  doc.days.push({
    ...day('2025-11-30', 150),
    src: 'excel',
    assets: {
      USDT: { q: 45, p: 1 },
      USDC: { q: 15, p: 1 },
      'M:Боты': { q: 40, p: null },
      BTC: { q: 0.001, p: 50_000 },
    },
  });
  doc.needsReimport = true;
  await importBundledHistoryOrMigrate();
  const { assets } = doc.days[0] ?? {};
  expect([assets?.['USDT']?.q, assets?.['USDC']?.q, assets?.['BTC']?.q, assets?.['M:Боты']]).toEqual([
    75,
    25,
    0.001,
    undefined,
  ]);
  expect(doc.needsReimport).toBeUndefined();
});
