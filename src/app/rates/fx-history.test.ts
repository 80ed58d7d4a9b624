import { expect, onTestFinished, test, vi } from 'vitest';
import { closed, coin, diary, op, USDT } from '../../diary/fixture';
import { engine } from '../../diary/engine';
import { openDoc } from '../../diary/opening/open';
import { kept } from '../../diary/portfolios/kept';
import type { Diary } from '../../diary/types';
import { notesIn } from '../../foundation/storage/tab/notes-fixture';
import { backfillFx } from './fx-history';

const source = vi.hoisted(() => ({ isSilent: false, slow: '', asked: 0 }));
vi.mock('./past-rates', () => ({
  isFarFetched: () => () => false,
  isUnanswered: () => false,
  pastRates: async (code: string, days: readonly string[]) => {
    source.asked++;
    if (code === source.slow) await new Promise(() => {});
    return new Map(source.isSilent ? [] : days.map((day) => [day, { rate: 81.5 }]));
  },
}));
vi.mock('../save', () => ({ save: vi.fn<() => void>() }));

test('rates that come late are on the disk, also when they are the first change after a start', async () => {
  const files = new Map<string, string>();
  const file = JSON.stringify(
    diary({
      ops: [op('2026-03-02', 'deposit', { asset: 'USDT', qty: 1 })],
      days: [closed('2026-03-02', {}, { fx: null })],
    }),
  );
  const start = () => {
    const [doc, notes] = [JSON.parse(file) as Diary, notesIn(files, kept)];
    notes.remember(doc);
    return { doc, notes };
  };
  const { doc, notes } = start();
  engine.set(doc);
  expect(await backfillFx(true)).toBeGreaterThan(0);
  notes.tell(openDoc());
  expect(start().doc.days).toMatchObject([{ fx: 81.5 }]);
});

test('money that the diary isn’t shown in is looked up from the day on which something quoted in it came', async () => {
  const bought = op('2026-03-03', 'buy', { asset: 'SAP', qty: 1, price: 100, fund: 'ext' });
  engine.set(
    diary({
      assets: [USDT, coin('SAP', { source: 'tv', tv: 'XETR:SAP', cur: 'EUR' })],
      ops: [op('2026-03-02', 'deposit', { asset: 'USDT', qty: 1 }), bought],
      days: ['2026-03-02', '2026-03-03', '2026-03-04'].map((day) => closed(day, {})),
    }),
  );
  await backfillFx(true);
  expect(openDoc().days.map(({ fxs }) => fxs?.['EUR'])).toEqual([undefined, 81.5, 81.5]);
});

test('whoever was silent for a moment is asked again a minute later', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  engine.set(
    diary({
      ops: [op('2026-03-05', 'deposit', { asset: 'USDT', qty: 1 })],
      days: [closed('2026-03-05', {}, { fx: null })],
    }),
  );
  source.isSilent = true;
  expect(await backfillFx()).toBe(0);
  source.isSilent = false;
  expect(await backfillFx()).toBe(0);
  vi.advanceTimersByTime(61_000);
  expect(await backfillFx()).toBe(1);
});

test('nobody is asked a second time before he has answered', async () => {
  vi.useFakeTimers();
  onTestFinished(() => {
    vi.useRealTimers();
    source.slow = '';
  });
  const deposit = op('2026-03-07', 'deposit', { asset: 'USDT', qty: 1 });
  engine.set(diary({ ops: [deposit], days: [closed('2026-03-07', {}, { fx: null })] }));
  Object.assign(source, { slow: 'RUB', asked: 0 });
  void backfillFx();
  vi.advanceTimersByTime(14_000);
  expect([await backfillFx(), source.asked]).toEqual([0, 1]);
});

test('days show a rate as soon as they have it, however long another source is silent', async () => {
  engine.set(
    diary({
      settings: { ...diary({}).settings, curList: ['RUB', 'EUR'] },
      ops: [op('2026-03-06', 'deposit', { asset: 'USDT', qty: 1 })],
      days: [closed('2026-03-05', {}, { fx: 80 }), closed('2026-03-06', {}, { fx: null })],
    }),
  );
  expect(engine.fiatCodes()).toContain('EUR');
  source.slow = 'EUR';
  void backfillFx(true);
  await vi.waitFor(() => expect(openDoc().days.at(-1)?.fx).toBe(81.5));
  expect(engine.view('2026-03-06')?.fx).toBe(81.5);
});
